/** A list of five rows with two actions over them: one that asks and fails for "three", one at once. */
import { StrictMode, useState } from 'react';
import { draw } from '../../test/support/window/draw.ts';
import { silentApp } from '../../test/support/window/silent-app.ts';
import { AppProvider } from '../app/app-context.tsx';
import '../tokens.css';
import '../base.css';
import { BulkCheckbox } from './bulk-checkbox.tsx';
import { BulkNames, BulkWarning } from './bulk-confirmation.tsx';
import { type BulkAction, useBulkActions } from './use-bulk-actions.tsx';
import { useSelection } from './use-selection.ts';

const undone: string[][] = [];
let finish = () => {};

function Rows() {
  const [rows, setRows] = useState(['one', 'two', 'three', 'four', 'five']);
  const selection = useSelection(rows);
  const remove: BulkAction<string> = {
    id: 'delete',
    label: 'Delete',
    icon: 'trash',
    danger: true,
    can: row => row !== 'four',
    ask: items => confirm => (
      <section role="alertdialog" aria-label="Delete?">
        <BulkNames names={items} />
        <BulkWarning>For good.</BulkWarning>
        <button type="button" onClick={() => confirm.go()}>
          Yes
        </button>
        <button type="button" onClick={confirm.cancel}>
          No
        </button>
      </section>
    ),
    run: async items => {
      await new Promise<void>(resolve => {
        finish = resolve;
      });
      const done = items.filter(row => row !== 'three');
      setRows(all => all.filter(row => !done.includes(row)));
      return done;
    },
    doneText: count => `Deleted: ${count}.`,
    undo: items => undone.push([...items]),
  };
  const archive: BulkAction<string> = {
    id: 'archive',
    label: 'Archive',
    icon: 'box',
    run: () => {
      throw new Error('no');
    },
    doneText: count => `Archived: ${count}.`,
  };
  const { element } = useBulkActions({
    selection,
    picked: selection.ids,
    idOf: row => row,
    actions: [archive, remove],
  });
  return (
    <>
      <BulkCheckbox
        state={selection.state(rows)}
        label="All"
        onToggle={() => selection.set(rows, selection.state(rows) !== 'true')}
      />
      {rows.map(row => (
        <p key={row}>
          <BulkCheckbox
            state={selection.state([row])}
            label={row}
            onToggle={shift => selection.toggle(row, shift)}
          />
          {row}
        </p>
      ))}
      <input aria-label="Search" />
      {element}
    </>
  );
}

const app = await silentApp();
Object.assign(window, { undone, finish: () => finish() });
draw(
  <StrictMode>
    <AppProvider value={{ app }}>
      <Rows />
    </AppProvider>
  </StrictMode>,
);
