/** A list of chats whose titles change as often as asked, and a button that counts its clicks. */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { INITIAL_APP_STATE } from '../../src/application/app/app-state.ts';
import { AppStore } from '../../src/application/app/app-store.ts';
import { afterAgentEvent } from '../../src/application/app/event-changes.ts';
import { chat } from '../../test/support/records/chat-records.ts';
import { useStoreSelector } from '../../ui/app/use-store-selector.ts';

const CHATS = Array.from({ length: 200 }, (_, index) => chat(String(index)));
const store = new AppStore({ ...INITIAL_APP_STATE, chats: CHATS });
let updates = 0;

function Title({ index }: { readonly index: number }) {
  return <li>{useStoreSelector(store, ({ chats }) => chats[index]?.title)}</li>;
}

function Clicks() {
  const [clicks, setClicks] = useState(0);
  return (
    <button type="button" onClick={() => setClicks(clicks + 1)}>
      {clicks}
    </button>
  );
}

function update(): void {
  updates += 1;
  const changed = chat(String(updates % CHATS.length), { title: `title ${updates}` });
  store.patch(state => afterAgentEvent({ type: 'chat.updated', chat: changed }, state));
}

/** What can't be done in time is done later, so that a slow store shows in the answers. */
function updateSteadily(perSecond: number): () => void {
  const begin = performance.now();
  const before = updates;
  const timer = setInterval(() => {
    const due = ((performance.now() - begin) / 1000) * perSecond;
    while (updates - before < due) update();
  }, 5);
  return () => clearInterval(timer);
}

/** Milliseconds from a click until the frame that shows it. */
async function answerTime(): Promise<number> {
  const begin = performance.now();
  await new Promise(resolve => setTimeout(resolve));
  document.querySelector('button')?.click();
  await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
  return performance.now() - begin;
}

Object.assign(window, { updateSteadily, answerTime });
createRoot(document.getElementById('root') as HTMLElement).render(
  <>
    <Clicks />
    <ul>
      {CHATS.map(({ id }, index) => (
        <Title key={id} index={index} />
      ))}
    </ul>
  </>,
);
