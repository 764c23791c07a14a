/** A megabyte of code in the file viewer, and in a bare editor for comparison. */
import { EditorView } from '@codemirror/view';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { startScriptedWindow } from '../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../ui/app/app-context.tsx';
import { FileViewer } from '../../ui/workspace/viewer/file-viewer.tsx';
import '../../ui/tokens.css';
import '../../ui/base.css';

const CHARACTERS = 1_000_000;

const section = `
/** What the basket costs, in the money of the shop. */
export function total(basket: readonly Item[], prices: Prices): number {
  // Things that have no price yet are free.
  return basket.reduce((sum, { name, count }) => sum + count * (prices[name] ?? 0), 0);
}
`;
const code = section.repeat(Math.ceil(CHARACTERS / section.length)).slice(0, CHARACTERS);

const { app } = await startScriptedWindow({
  'files.read': (path: string) => {
    const text = path === '/large.ts' ? code : section;
    return { kind: 'text', text, size: text.length, truncated: false };
  },
});

const element = document.getElementById('root') as HTMLElement;
element.style.height = '100vh';
const root = createRoot(element);

async function lineShown(): Promise<void> {
  while (!document.querySelector('.cm-line')) {
    await new Promise(resolve => setTimeout(resolve));
  }
  await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
}

function show(path: string): void {
  flushSync(() =>
    root.render(
      <AppProvider value={{ app }}>
        <FileViewer path={path} />
      </AppProvider>,
    ),
  );
}

/** Milliseconds until the text can be read. */
async function open(what: 'viewer' | 'editor'): Promise<number> {
  const begin = performance.now();
  if (what === 'viewer') show('/large.ts');
  else new EditorView({ doc: code, parent: element });
  await lineShown();
  return performance.now() - begin;
}

// The application has shown another file before.
show('/small.ts');
await lineShown();
flushSync(() => root.render(null));
Object.assign(window, { open });
document.body.dataset.ready = 'true';
