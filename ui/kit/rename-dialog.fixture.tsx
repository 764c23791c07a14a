/** A dialog whose first new name is refused. */
import { useState } from 'react';
import { draw } from '../../test/support/window/draw.ts';
import '../tokens.css';
import '../base.css';
import { AppProvider } from '../app/app-context.tsx';
import { createSampleApp } from '../storybook/sample-app.ts';
import { RenameDialog } from './rename-dialog.tsx';

const names: string[] = [];
const app = await createSampleApp('en');

function Renaming() {
  const [open, setOpen] = useState(true);
  const rename = (name: string) => names.push(name) > 1;
  if (!open) return <p>closed</p>;
  return (
    <RenameDialog initialName="" requireName onRename={rename} onClose={() => setOpen(false)} />
  );
}

Object.assign(window, { names });
draw(
  <AppProvider value={{ app }}>
    <Renaming />
  </AppProvider>,
);
