/** One chat, named in two places of a page, and a rename whose answer the test gives. */

import { type AppState, INITIAL_APP_STATE } from '../../src/application/app/app-state.ts';
import { AppStore } from '../../src/application/app/app-store.ts';
import { OptimisticRunner } from '../../src/application/app/optimistic-runner.ts';
import { VerdalError } from '../../src/domain/ports/port-errors.ts';
import { chat } from '../../test/support/records/chat-records.ts';
import { draw } from '../../test/support/window/draw.ts';
import { useStoreSelector } from './use-store-selector.ts';

const store = new AppStore({ ...INITIAL_APP_STATE, chats: [chat('1', { title: 'old' })] });
const runner = new OptimisticRunner(store);
const titleOf = ({ chats }: AppState) => chats[0]?.title;

function Title({ place }: { readonly place: string }) {
  return <p className={place}>{useStoreSelector(store, titleOf)}</p>;
}

/** Shows the new title at once; the answer is a failure with the given code. */
function rename(title: string): (code: string) => void {
  const answer = Promise.withResolvers<void>();
  const change = {
    select: ({ chats }: AppState) => chats,
    change: (chats: AppState['chats']) => ({ chats: chats.map(old => ({ ...old, title })) }),
  };
  runner.run('chat:1', change, () => answer.promise, title).catch(() => {});
  return code => answer.reject(new VerdalError(code));
}

Object.assign(window, { rename });
draw(
  <>
    <Title place="sidebar" />
    <Title place="header" />
  </>,
);
