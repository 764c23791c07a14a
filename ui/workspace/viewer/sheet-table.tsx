import './sheet-table.css';

type Row = readonly string[];

interface SheetTableProps {
  readonly head: Row;
  /** Longer rows are cut to the head. */
  readonly rows: readonly Row[];
  /** Over the numbers of the rows. */
  readonly rowHeading?: string;
  readonly note?: string | undefined;
}

export function SheetTable({ head, rows, rowHeading, note }: SheetTableProps) {
  return (
    <div className="sheet selectable">
      {note && (
        <p className="sheet-note" role="note">
          {note}
        </p>
      )}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
      <div className="sheet-scroll" tabIndex={0}>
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
