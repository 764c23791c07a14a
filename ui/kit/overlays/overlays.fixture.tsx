/** A page with overlays that open each other: a dialog, a menu in it, and a question above both. */
import { StrictMode, useRef, useState } from 'react';
import { draw } from '../../../test/support/window/draw.ts';
import { silentApp } from '../../../test/support/window/silent-app.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { Select } from '../select.tsx';
import '../../tokens.css';
import '../../base.css';
import { ConfirmDialog } from './confirm-dialog.tsx';
import { Dialog } from './dialog.tsx';
import { Menu } from './menu.tsx';
import type { Point } from './placement.ts';
import { Popover } from './popover.tsx';

type Opened = 'dialog' | 'menu' | 'question' | 'popover' | 'context';

const MENU_ITEMS = [
  { id: 'rename', label: 'Rename', hint: 'F2' },
  { id: 'locked', label: 'Move', disabled: true },
  { id: 'delete', label: 'Delete', danger: true },
];

const SPEEDS = [
  { value: 'fast', label: 'Fast' },
  { value: 'slow', label: 'Slow' },
] as const;

function Page() {
  const [opened, setOpened] = useState<ReadonlySet<Opened>>(new Set());
  const [busy, setBusy] = useState(false);
  const [hasRow, setHasRow] = useState(true);
  const [speed, setSpeed] = useState<'fast' | 'slow'>('fast');
  const [point, setPoint] = useState<Point>({ x: 0, y: 0 });
  const more = useRef<HTMLButtonElement>(null);
  const options = useRef<HTMLButtonElement>(null);

  const open = (name: Opened) => setOpened(last => new Set([...last, name]));
  const close = (name: Opened) => setOpened(last => new Set([...last].filter(old => old !== name)));
  const toggle = (name: Opened) => (opened.has(name) ? close(name) : open(name));
  const question = (
    <ConfirmDialog
      open={opened.has('question')}
      busy={busy}
      title="Delete it?"
      confirmLabel="Delete for good"
      onConfirm={() => setBusy(true)}
      onCancel={() => close('question')}
    >
      This can't be undone.
    </ConfirmDialog>
  );
  Object.assign(window, { open, close, setHasRow, setBusy });

  return (
    <main
      style={{ height: 3000 }}
      onContextMenu={event => {
        event.preventDefault();
        setPoint({ x: event.clientX, y: event.clientY });
        open('context');
      }}
    >
      <button type="button" onClick={() => open('dialog')}>
        Open dialog
      </button>
      <button type="button" ref={options} onClick={() => toggle('popover')}>
        Options
      </button>
      <Dialog open={opened.has('dialog')} onClose={() => close('dialog')} title="Task">
        <input aria-label="Name" data-autofocus="" />
        {hasRow && (
          <button type="button" ref={more} onClick={() => toggle('menu')}>
            More
          </button>
        )}
      </Dialog>
      <Menu
        open={opened.has('menu')}
        onClose={() => close('menu')}
        anchor={more}
        label="Task menu"
        items={MENU_ITEMS}
        onSelect={id => id === 'delete' && open('question')}
      />
      <Menu
        open={opened.has('context')}
        onClose={() => close('context')}
        anchor={options}
        at={point}
        label="Context menu"
        items={MENU_ITEMS}
        onSelect={() => {}}
      />
      <Popover
        open={opened.has('popover')}
        onClose={() => close('popover')}
        anchor={options}
        label="Options"
        placement="bottom"
      >
        <Select label="Speed" value={speed} options={SPEEDS} onChange={setSpeed} />
        <button type="button" onClick={() => open('question')}>
          Reset
        </button>
        {!opened.has('dialog') && question}
      </Popover>
      {opened.has('dialog') && question}
    </main>
  );
}

document.title = 'Overlays';
const app = await silentApp('here');
draw(
  <StrictMode>
    <AppProvider value={{ app }}>
      <Page />
    </AppProvider>
  </StrictMode>,
);
