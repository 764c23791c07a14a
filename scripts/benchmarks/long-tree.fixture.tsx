/** The tree of 20,000 files in ten open folders, and their names as a text, in a pane that scrolls. */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { EMPTY_CHANGE_INDEX } from '../../src/application/workspace/changes/change-index.ts';
import { FileTree } from '../../src/application/workspace/file-tree.ts';
import type { ListingEntry } from '../../src/domain/files/file-listings.ts';
import { silentApp } from '../../test/support/window/silent-app.ts';
import { AppProvider } from '../../ui/app/app-context.tsx';
import { FileTreeView } from '../../ui/workspace/files/file-tree-view.tsx';
import '../../ui/tokens.css';
import '../../ui/base.css';

const FOLDERS = 10;
const FILES = 2000;
const STEP_PX = 400;
const STEPS = 120;
const EXTENSIONS = ['ts', 'css', 'md', 'png', 'json', 'txt'];

const element = document.getElementById('root') as HTMLElement;
element.style.overflow = 'auto';
const root = createRoot(element);
const app = await silentApp();

const folders = Array.from({ length: FOLDERS }, (_, index) => `/project/folder ${index}`);
const filesOf = (folder: string) =>
  Array.from({ length: FILES }, (_, index): ListingEntry => {
    const name = `file ${index}.${EXTENSIONS[index % EXTENSIONS.length]}`;
    return { name, path: `${folder}/${name}`, kind: 'file', size: index };
  });

async function openTree(): Promise<void> {
  const tree = new FileTree(async path =>
    path === '/project'
      ? folders.map(folder => ({ name: folder.slice(9), path: folder, kind: 'dir', size: 0 }))
      : filesOf(path),
  );
  tree.show([{ path: '/project', label: 'project', kind: 'folder' }], 0);
  await nextFrame();
  for (const row of tree.rows().slice(1)) tree.toggle(row.key);
  await nextFrame();
  flushSync(() =>
    root.render(
      <AppProvider value={{ app }}>
        <FileTreeView
          tree={tree}
          selected={null}
          changes={EMPTY_CHANGE_INDEX}
          isAgents={() => false}
          onOpen={() => {}}
          onChanged={() => {}}
        />
      </AppProvider>,
    ),
  );
}

async function openText(): Promise<void> {
  const names = folders.flatMap(filesOf).map(({ name }) => name);
  flushSync(() => root.render(<pre>{names.join('\n')}</pre>));
}

/** The longest frame in milliseconds while the files are scrolled fast, and when they jump to their end. */
async function scroll(): Promise<number> {
  // What is drawn late, such as pictures, has come by now.
  for (let frame = 0; frame < 30; frame += 1) await nextFrame();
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

Object.assign(window, { openTree, openText, scroll });
