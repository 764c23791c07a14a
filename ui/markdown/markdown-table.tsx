import { type ReactNode, useCallback, useMemo } from 'react';
import { classNames } from '../kit/class-names.ts';
import { WindowedList } from '../kit/windowed-list.tsx';
import type { TableBlock } from './block-shapes.ts';
import { renderInlineLine } from './render-inline.tsx';
import { SelectableText } from './selectable-text.tsx';
import { chunkRows, type RowGroup } from './text-chunks.ts';
import { visibleText } from './visible-text.ts';

interface MarkdownTableProps {
  readonly block: TableBlock;
  readonly windowed: boolean;
  readonly baseOffset: number;
}

interface Cell {
  readonly source: string;
  readonly start: number;
}

type Row = readonly Cell[];

const LONG_TABLE_ROWS = 160;
const ROW_PX = 34;

export function MarkdownTable({ block, windowed, baseOffset }: MarkdownTableProps) {
  const [head = [], ...rows] = useMemo(() => placeCells(block, baseOffset), [block, baseOffset]);
  const long = windowed && rows.length > LONG_TABLE_ROWS;
  const widths = useMemo(() => (long ? columnWidths(block) : []), [block, long]);
  const width = widths.reduce((sum, column) => sum + column, 0);
  return (
    <div className="md-table-wrap">
      <table
        className={classNames('md-table', long && 'md-table-windowed')}
        style={long ? { tableLayout: 'fixed', width } : undefined}
      >
        {long && (
          <colgroup>
            {widths.map((column, index) => (
              <col key={index} style={{ width: column }} />
            ))}
          </colgroup>
        )}
        <thead>
          <tr>
            {head.map(cell => (
              <th key={cell.start}>
                <CellText cell={cell} windowed={windowed} />
              </th>
            ))}
          </tr>
        </thead>
        {long ? (
          <RowGroups rows={rows} columns={head.length} />
        ) : (
          <tbody>{rows.map(row => renderRow(row, windowed))}</tbody>
        )}
      </table>
    </div>
  );
}

function RowGroups({ rows, columns }: { readonly rows: readonly Row[]; readonly columns: number }) {
  const groups = useMemo(() => chunkRows(rows), [rows]);
  const placeholder = useCallback(
    (height: number) => (
      <tr>
        <td colSpan={columns} style={{ height, padding: 0, border: 0 }} />
      </tr>
    ),
    [columns],
  );
  return (
    <WindowedList
      as="tbody"
      keepEnds
      items={groups}
      itemKey={groupStart}
      renderItem={renderGroup}
      itemText={groupText}
      threshold={0}
      estimate={groupHeight}
      placeholder={placeholder}
    />
  );
}

function CellText({ cell, windowed }: { readonly cell: Cell; readonly windowed: boolean }) {
  if (!windowed) return renderInlineLine(cell.source);
  return <SelectableText formatted text={cell.source} baseOffset={cell.start} />;
}

function renderRow(row: Row, windowed: boolean): ReactNode {
  return (
    <tr key={row[0]?.start}>
      {row.map(cell => (
        <td key={cell.start}>
          <CellText cell={cell} windowed={windowed} />
        </td>
      ))}
    </tr>
  );
}

function renderGroup({ items }: RowGroup<Row>): ReactNode {
  return items.map(row => renderRow(row, true));
}

function groupStart({ start }: RowGroup<Row>): number {
  return start;
}

function groupText({ items }: RowGroup<Row>): string {
  return items.map(row => row.map(cell => visibleText(cell.source)).join('\t')).join('\n');
}

function groupHeight({ items }: RowGroup<Row>): number {
  return items.length * ROW_PX;
}

/** Cells follow each other in the copied text, with one character between them. */
function placeCells({ head, rows }: TableBlock, baseOffset: number): readonly Row[] {
  let next = baseOffset;
  return [head, ...rows].map(row =>
    row.map(source => {
      const start = next;
      next += visibleText(source).length + 1;
      return { source, start };
    }),
  );
}

/** Fixed from the first rows, so that columns keep their widths while rows come and go. */
function columnWidths({ head, rows }: TableBlock): readonly number[] {
  const measured = [head, ...rows.slice(0, 100)];
  return head.map((_, column) => {
    const longest = Math.max(...measured.map(row => row[column]?.length ?? 0));
    return Math.min(Math.max(longest, 8), 80) * 8 + 20;
  });
}
