import './sheet-table.css';

type Row = readonly string[];

interface SheetTableProps {
  readonly head: Row;
  /** Longer rows are cut to the head. */
  readonly rows: readonly Row[];
  /** Over the numbers of the rows. */
  readonly rowHeading?: string;
  readonly note?: string | undefined;
  /** Where it is what one of several tabs shows. */
  readonly panel?: TabPanel | undefined;
}

export interface TabPanel {
  readonly id: string;
  readonly labelledBy: string;
}

export function SheetTable({ head, rows, rowHeading, note, panel }: SheetTableProps) {
  return (
    <div className="sheet selectable">
      {note && (
        <p className="sheet-note" role="note">
          {note}
        </p>
      )}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
      <div className="sheet-scroll" tabIndex={0} {...panelAttributes(panel)}>
        <table>
          <thead>
            <tr>
              <th scope="col">{rowHeading}</th>
              {head.map((cell, column) => (
                <th key={column} scope="col">
                  {cell}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map((row, index) => (
              <tr key={index}>
                <th scope="row">{index + 1}</th>
                {head.map((_, column) => (
                  <td key={column}>{row[column] ?? ''}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </div>
  );
}

export function panelAttributes(panel: TabPanel | undefined) {
  return (
    panel && ({ role: 'tabpanel', id: panel.id, 'aria-labelledby': panel.labelledBy } as const)
  );
}
