/** The rows of a CSV or TSV file as a table. */
import { parse } from 'papaparse';
import { useMemo } from 'react';
import { useT } from '../../app/use-t.ts';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { SheetTable } from './sheet-table.tsx';

const CSV_ROWS_MAX = 2000;

interface CsvViewProps {
  readonly text: string;
  /** Tabs are between the cells; otherwise the first rows tell what is. */
  readonly tsv: boolean;
}

export function CsvView({ text, tsv }: CsvViewProps) {
  const t = useT();
  const [head, ...rows] = useMemo(() => rowsOf(text, tsv), [text, tsv]);
  if (!head) return <PaneEmpty icon="fileSheet" title={t('files.emptyTable')} />;
  const note =
    rows.length > CSV_ROWS_MAX
      ? t('files.rowsShown', { shown: CSV_ROWS_MAX, total: rows.length })
      : undefined;
  return <SheetTable head={head} rows={rows.slice(0, CSV_ROWS_MAX)} rowHeading="#" note={note} />;
}

function rowsOf(text: string, tsv: boolean): readonly string[][] {
  return parse<string[]>(text, { skipEmptyLines: true, delimiter: tsv ? '\t' : '' }).data;
}
