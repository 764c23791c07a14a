import { useMemo } from 'react';
import {
  callTitle,
  formatCallDuration,
  formatCallMoment,
} from '../../../src/application/calls/call-texts.ts';
import type { CallSummary } from '../../../src/domain/calls/call-summary.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { useRemoveCallDialog } from '../../calls/list/use-remove-call-dialog.tsx';
import { Button } from '../../kit/button.tsx';
import { FadeText } from '../../kit/fade-text.tsx';
import { goOnAt, stopsAfter } from './keyboard-path.ts';
import { ShelfHeader } from './shelf-header.tsx';

export function ArchivedCalls() {
  const t = useT();
  const known = useStore(state => state.transcription?.calls);
  const calls = useMemo(
    () =>
      (known ?? []).filter(({ archived }) => archived).sort((a, b) => b.startedAt - a.startedAt),
    [known],
  );
  const removal = useRemoveCallDialog();
  if (calls.length === 0) return null;
  const title = t('settings.archive.calls');
  return (
    <section className="archive-shelf" aria-label={title}>
      <ShelfHeader
        title={title}
        hint={t('settings.archive.callsHint')}
        count={calls.length}
        searchTarget="archived-calls"
      />
      <div className="archive-list">
        {calls.map(call => (
          <ArchivedCall key={call.id} call={call} onRemove={() => removal.ask(call)} />
        ))}
      </div>
      {removal.dialog}
    </section>
  );
}

interface ArchivedCallProps {
  readonly call: CallSummary;
  readonly onRemove: () => void;
}

function ArchivedCall({ call, onRemove }: ArchivedCallProps) {
  const t = useT();
  const { transcription } = useApp();
  const { id, startedAt, durationSec } = call;
  const title = callTitle(t, call);
  const back = t('settings.archive.restore');
  const away = t('common.delete');
  return (
    <div className="archive-row">
      <div className="archive-chat">
        <FadeText text={title} deferMeasurement>
          <span title={title}>{title}</span>
        </FadeText>
        <span className="setting-hint archive-facts">
          {formatCallMoment(startedAt, t.language)} · {formatCallDuration(t, durationSec)}
        </span>
      </div>
      <Button
        size="sm"
        aria-label={`${back}: ${title}`}
        onClick={event => {
          goOnAt(stopsAfter(event.currentTarget));
          void transcription.archiveCall(id, false);
        }}
      >
        {back}
      </Button>
      <Button size="sm" variant="danger" aria-label={`${away}: ${title}`} onClick={onRemove}>
        {away}
      </Button>
    </div>
  );
}
