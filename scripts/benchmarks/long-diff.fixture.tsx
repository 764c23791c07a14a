/** The difference of a file, of any length, in a window that has shown others before. */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { FileDiff, NumberedLine } from '../../src/domain/git/repository-changes.ts';
import { silentApp } from '../../test/support/window/silent-app.ts';
import { AppProvider } from '../../ui/app/app-context.tsx';
import { StructuredDiff } from '../../ui/workspace/changes/structured-diff.tsx';
import '../../ui/tokens.css';
import '../../ui/base.css';

const element = document.getElementById('root') as HTMLElement;
element.style.overflow = 'auto';
const root = createRoot(element);
const app = await silentApp();

function diffOf(count: number): FileDiff {
  const lines = Array.from({ length: count }, (_, index): NumberedLine => {
    const text = `  const total${index} = items.reduce((sum, { price }) => sum + price, ${index});`;
    return index % 3 === 0
      ? { kind: 'del', text, oldNo: index + 1, newNo: null }
      : { kind: 'add', text, oldNo: null, newNo: index + 1 };
  });
  const hunks = [{ header: `@@ -1,${count} +1,${count} @@`, lines }];
  return { path: 'cart.ts', status: 'modified', binary: false, truncated: false, hunks };
}

function draw(count: number): void {
  const diff = diffOf(count);
  flushSync(() =>
    root.render(
      <AppProvider value={{ app }}>
        <StructuredDiff key={count} diff={diff} />
      </AppProvider>,
    ),
  );
}

/** Milliseconds until the first lines can be read. */
async function open(count: number): Promise<number> {
  const begin = performance.now();
  draw(count);
  await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
  return performance.now() - begin;
}

draw(20);
Object.assign(window, { open });
