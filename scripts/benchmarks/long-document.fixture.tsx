/** A megabyte of Markdown, and the same text as it is for comparison, in a window that scrolls. */
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { Markdown } from '../../ui/markdown/markdown.tsx';
import '../../ui/tokens.css';
import '../../ui/base.css';

const CHARACTERS = 1_000_000;
const STEP_PX = 400;
const STEPS = 120;

const chapter = `
## What changed

The **second** quarter was better than the first: see [the report](https://example.org/report) and the
_notes_ of the team, which explain how we got there and what is left to do in \`march.csv\`.

- One customer paid twice
- Another has **until Friday** to confirm

| Month | Revenue |
|---|---|
| March | 182,400 |

\`\`\`sh
wc -l march.csv
\`\`\`

За март выручка выросла на 12 %, но рост дали *два заказчика*, и один из счетов учтён дважды.
`;
const chapters = Math.ceil(CHARACTERS / chapter.length);
const source = Array.from({ length: chapters }, () => chapter).join('');

const element = document.getElementById('root') as HTMLElement;
element.style.overflow = 'auto';
const root = createRoot(element);

const contents: Readonly<Record<string, () => ReactNode>> = {
  document: () => <Markdown windowed source={source} />,
  text: () => <pre>{source}</pre>,
};

function painted(): Promise<unknown> {
  return new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
}

/** Milliseconds until the text can be read. */
async function open(content: string): Promise<number> {
  const begin = performance.now();
  flushSync(() => root.render(contents[content]?.()));
  await painted();
  return performance.now() - begin;
}

/** The longest frame in milliseconds while the text is scrolled fast, and when it jumps to its end. */
async function scroll(): Promise<number> {
  let longest = 0;
  let last = await nextFrame();
  for (let step = 0; step < STEPS; step += 1) {
    element.scrollTop = step < STEPS / 2 ? step * STEP_PX : element.scrollHeight - step * STEP_PX;
    const now = await nextFrame();
    longest = Math.max(longest, now - last);
    last = now;
  }
  return longest;
}

function nextFrame(): Promise<number> {
  return new Promise(resolve => requestAnimationFrame(resolve));
}

// The application has shown other texts before.
root.render(<Markdown key="short" windowed source={chapter} />);
Object.assign(window, { open, scroll });
