/** Chooses on a computer with two folders, one of which holds two files. */
import { useState } from 'react';
import { draw } from '../../../test/support/window/draw.ts';
import '../../tokens.css';
import '../../base.css';
import type { PeerFolderPage } from '../../../src/domain/computers/peer-files.ts';
import { VerdalError } from '../../../src/domain/ports/port-errors.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { createSampleApp } from '../../storybook/sample-app.ts';
import { PeerPathPicker } from './peer-path-picker.tsx';

const kind =
  new URLSearchParams(location.hash.slice(1)).get('kind') === 'files' ? 'files' : 'folder';
const app = await createSampleApp('en');
const answers: unknown[] = [];

async function browse(path: string | null, withFiles: boolean): Promise<PeerFolderPage> {
  const files = ['a.txt', 'b.txt'].map(name => ({ name, path: `/home/ada/Work/${name}`, size: 1 }));
  if (path === null || path === '/home/ada') {
    const folders = [{ name: 'Work', path: '/home/ada/Work' }];
    return { path: '/home/ada', parent: '/home', folders, ...(withFiles && { files: [] }) };
  }
  if (!['/home/ada/Work', '~/Work'].includes(path)) throw new VerdalError('remote-control-timeout');
  return { path: '/home/ada/Work', parent: '/home/ada', folders: [], ...(withFiles && { files }) };
}

function Choosing() {
  const [open, setOpen] = useState(true);
  if (!open) return <p>closed</p>;
  const answer = (paths: readonly string[] | null) => {
    answers.push(paths);
    setOpen(false);
  };
  return <PeerPathPicker {...{ kind, browse, answer }} initialPath={null} title="Over there" />;
}

Object.assign(window, { answers });
draw(
  <AppProvider value={{ app }}>
    <Choosing />
  </AppProvider>,
);
