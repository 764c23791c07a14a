/** The recording under way, and the calls there are by the day on which they began. */
import { type MouseEvent, useMemo, useState } from 'react';
import { type CallDay, groupCallsByDay } from '../../../src/application/calls/call-days.ts';
import { formatCallDate } from '../../../src/application/calls/call-texts.ts';
import type { CallSummary } from '../../../src/domain/calls/call-summary.ts';
import type { TranscriptionSnapshot } from '../../../src/domain/calls/transcription-state.ts';
import { useApp, useCapabilities } from '../../app/app-context.tsx';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { BulkCheckbox } from '../../bulk/bulk-checkbox.tsx';
import { type Selection, useSelection } from '../../bulk/use-selection.ts';
import { Callout } from '../../kit/callout.tsx';
import { classNames } from '../../kit/class-names.ts';
import { EmptyState } from '../../kit/empty-state.tsx';
import { type OpenRowMenu, useRowMenu } from '../../kit/overlays/use-row-menu.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { ImportButton } from '../import/import-button.tsx';
import { LiveTranscript } from '../live/live-transcript.tsx';
import { CallSearchResults } from '../search/call-search-results.tsx';
import { CallRow } from './call-row.tsx';
import { RecordingBanner } from './recording-banner.tsx';
import { useCallsBulkActions } from './use-calls-bulk-actions.tsx';
import { useRemoveCallDialog } from './use-remove-call-dialog.tsx';
import './calls-list.css';

const CLOCK_MS = 60_000;
const NOTHING: readonly CallDay[] = [];

interface CallsListProps {
  readonly snapshot: TranscriptionSnapshot;
  readonly onImport: () => void;
  readonly query: string;
  readonly onQuery: (query: string) => void;
}

export function CallsList({ snapshot, onImport, query, onQuery }: CallsListProps) {
  const t = useT();
  const now = useNow(CLOCK_MS);
  const { recording } = snapshot;
  const detects = useCapabilities().transcription?.detectsCalls !== false;
  const calls = useMemo(
    () => snapshot.calls.filter(call => call.status !== 'recording' && !call.archived),
    [snapshot.calls],
  );
  const searches = calls.length > 0 && query.trim() !== '';
  const days = useMemo(
    () => (searches ? NOTHING : groupCallsByDay(calls, now)),
    [searches, calls, now],
  );
  const selection = useSelection(days.flatMap(day => day.calls.map(({ id }) => id)));
  const bulk = useCallsBulkActions(selection, calls);
  const removal = useRemoveCallDialog();
  const [renamed, rename] = useState<string | null>(null);
  const menu = useCallMenu(rename, removal.ask);

  return (
    <div className={classNames('calls-list', selection.selecting && 'is-selecting')}>
      {!detects && <Callout>{t('transcription.webNote')}</Callout>}
      {recording && <RecordingBanner recording={recording} />}
      {recording?.live === 'text' && <LiveTranscript callId={recording.callId} />}
      {calls.length > 0 && (
        <TextField
          icon="search"
          value={query}
          placeholder={t('transcription.search')}
          aria-label={t('transcription.search')}
          onChange={event => onQuery(event.target.value)}
        />
      )}
      {calls.length === 0 && (
        <EmptyState
          icon="wave"
          iconSize={24}
          title={t('transcription.empty')}
          hint={t(detects ? 'transcription.emptyHint' : 'transcription.emptyHintWeb')}
        >
          <ImportButton onImport={onImport} />
        </EmptyState>
      )}
      {searches && <CallSearchResults query={query} />}
      {days.map(day => (
        <DayGroup
          key={day.date}
          day={day}
          now={now}
          selection={selection}
          renamed={renamed}
          onRename={rename}
          onMenu={menu.open}
        />
      ))}
      {bulk.element}
      {menu.element}
      {removal.dialog}
    </div>
  );
}

interface DayGroupProps {
  readonly day: CallDay;
  readonly now: number;
  readonly selection: Selection;
  /** The id of the call whose row is a field now. */
  readonly renamed: string | null;
  readonly onRename: (id: string | null) => void;
  readonly onMenu: OpenRowMenu<CallSummary>;
}

function DayGroup({ day, now, selection, renamed, onRename, onMenu }: DayGroupProps) {
  const t = useT();
  const { transcription } = useApp();
  const { key, date, calls } = day;
  const name =
    key === 'date' ? formatCallDate(date, t.language, now) : t(`transcription.day.${key}`);
  const ids = calls.map(({ id }) => id);
  const state = selection.state(ids);
  const open = (id: string, { shiftKey }: MouseEvent) => {
    if (selection.selecting) selection.toggle(id, shiftKey);
    else transcription.openCall(id);
  };
  return (
    <section className="calls-day" aria-label={name}>
      <h2>
        <BulkCheckbox
          state={state}
          label={t('bulk.selectGroup', { group: name })}
          onToggle={() => selection.set(ids, state !== 'true')}
        />
        {name}
      </h2>
      <ul>
        {calls.map(call => (
          <CallRow
            key={call.id}
            call={call}
            renaming={call.id === renamed}
            onRenameDone={() => onRename(null)}
            onOpen={event => open(call.id, event)}
            onMenu={onMenu}
            selection={selection}
          />
        ))}
      </ul>
    </section>
  );
}

function useCallMenu(rename: (id: string) => void, askRemoval: (call: CallSummary) => void) {
  const t = useT();
  const { transcription } = useApp();
  return useRowMenu<CallSummary>(t('common.more'), call => [
    { id: 'rename', label: t('common.rename'), icon: 'pencil', run: () => rename(call.id) },
    {
      id: 'archive',
      label: t('transcription.archive'),
      icon: 'box',
      separatorBefore: true,
      run: () => void transcription.archiveCall(call.id, true),
    },
    {
      id: 'remove',
      label: t('transcription.remove'),
      icon: 'trash',
      danger: true,
      run: () => askRemoval(call),
    },
  ]);
}
