/** The sheets of a workbook, one at a time, with their names below as spreadsheet programs have them. */
import { type ReactNode, useId, useState } from 'react';
import type {
  PreviewSheet,
  SheetsPreview,
} from '../../../src/domain/documents/document-preview.ts';
import { useT } from '../../app/use-t.ts';
import { Callout } from '../../kit/callout.tsx';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { useTabStrip } from '../tab-strip/use-tab-strip.ts';
import { columnName } from './column-name.ts';
import { panelAttributes, SheetTable, type TabPanel } from './sheet-table.tsx';
import './sheets-preview-view.css';

interface SheetsPreviewViewProps {
  readonly preview: SheetsPreview;
  /** How else the workbook can be seen whole. */
  readonly actions: ReactNode;
}

export function SheetsPreviewView({ preview, actions }: SheetsPreviewViewProps) {
  const t = useT();
  const id = useId();
  const { sheets, omittedSheets } = preview;
  const [chosen, setChosen] = useState({ name: sheets[0]?.name, index: 0 });
  const index = placeOf(chosen, sheets);
  const sheet = sheets[index];
  if (!sheet) return <PaneEmpty icon="fileSheet" title={t('files.emptyTable')} />;
  const panel = { id: `${id}panel`, labelledBy: `${id}${index}` };
  return (
    <div className="sheets">
      {omittedSheets !== undefined && (
        <Callout tone="warn" actions={actions}>
          {t('files.document.omittedSheets', { shown: sheets.length, omitted: omittedSheets })}
        </Callout>
      )}
      {sheet.truncated && <p className="viewer-note">{t('files.document.truncated')}</p>}
      <SheetBody key={index} sheet={sheet} panel={sheets.length > 1 ? panel : undefined} />
      {sheets.length > 1 && (
        <SheetTabs
          id={id}
          panel={panel.id}
          names={sheets.map(({ name }) => name)}
          active={index}
          onSelect={next => setChosen({ name: sheets[next]?.name, index: next })}
        />
      )}
    </div>
  );
}

interface SheetBodyProps {
  readonly sheet: PreviewSheet;
  readonly panel: TabPanel | undefined;
}

function SheetBody({ sheet: { rows }, panel }: SheetBodyProps) {
  const t = useT();
  const columns = Math.max(0, ...rows.map(row => row.length));
  if (columns === 0) {
    return (
      <div className="sheet" {...panelAttributes(panel)}>
        <PaneEmpty icon="fileSheet" title={t('files.emptyTable')} />
      </div>
    );
  }
  const head = Array.from({ length: columns }, (_, column) => columnName(column));
  return <SheetTable head={head} rows={rows} panel={panel} />;
}

interface SheetTabsProps {
  readonly id: string;
  readonly panel: string;
  readonly names: readonly string[];
  readonly active: number;
  readonly onSelect: (index: number) => void;
}

function SheetTabs({ id, panel, names, active, onSelect }: SheetTabsProps) {
  const t = useT();
  const strip = useTabStrip(`${active}`);
  return (
    <div {...strip} role="tablist" aria-label={t('files.document.sheets')} className="sheet-tabs">
      {names.map((name, index) => (
        <button
          // By its name, so that it keeps the focus when sheets come or go before it.
          key={names.indexOf(name) === index ? name : index}
          id={`${id}${index}`}
          type="button"
          role="tab"
          aria-selected={index === active}
          aria-controls={panel}
          tabIndex={index === active ? 0 : -1}
          className="sheet-tab"
          onClick={() => onSelect(index)}
        >
          {name}
        </button>
      ))}
    </div>
  );
}

/** Sheets may have come and gone since one was chosen: its name finds it, else its place does. */
function placeOf(
  { name, index }: { readonly name: string | undefined; readonly index: number },
  sheets: readonly PreviewSheet[],
): number {
  if (sheets[index]?.name === name) return index;
  const found = sheets.findIndex(sheet => sheet.name === name);
  return found === -1 ? Math.min(index, sheets.length - 1) : found;
}
