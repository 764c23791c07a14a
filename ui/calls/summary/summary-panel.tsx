/** The summary of a call in whatever state it is, and the way to another one. */
import { type ReactNode, useState } from 'react';
import { digestLabels, digestText } from '../../../src/application/calls/call-discussion.ts';
import { summaryErrorKey } from '../../../src/application/texts/screen-error-texts.ts';
import { hasTextKey } from '../../../src/application/texts/translator.ts';
import {
  type CallDigest,
  type CallDigestState,
  type DigestChoice,
  digestChoiceOf,
  isDigestStale,
  shownDigest,
} from '../../../src/domain/calls/call-digest.ts';
import type { CallSpeaker, TranscriptSegment } from '../../../src/domain/calls/transcript.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { CopyButton } from '../../kit/copy-button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Skeleton } from '../../kit/skeleton.tsx';
import { DigestView } from './digest-view.tsx';
import { SummaryModelPicker } from './summary-model-picker.tsx';
import { SummaryRegenerate } from './summary-regenerate.tsx';
import { SummaryTimer } from './summary-timer.tsx';
import './summary-panel.css';

const EXPECTED_LINES = [
  ['96%', '88%', '60%'],
  ['30%', '75%', '68%'],
];

interface SummaryPanelProps {
  readonly state: CallDigestState;
  readonly segments: readonly TranscriptSegment[];
  readonly speakers: readonly CallSpeaker[];
  /** Without a choice the default model writes it. */
  readonly onSummarize: (choice?: DigestChoice) => void;
  readonly onSeek: (segmentId: string) => void;
  readonly before?: ReactNode;
}

export function SummaryPanel({
  state,
  segments,
  speakers,
  onSummarize,
  onSeek,
  before,
}: SummaryPanelProps) {
  const t = useT();
  const [picked, pick] = useState<DigestChoice | null>(null);
  const defaultModel = useStore(({ settings }) => settings.defaultTask.modelId);
  const isGenerating = state.status === 'generating';
  const shown = shownDigest(state);
  // One that is being rewritten gives way to what is known of the new one.
  const visible = isGenerating ? null : shown;
  const isStale = visible !== null && isDigestStale(state, segments);
  const choice = picked ?? digestChoiceOf(shown ?? undefined);
  const summarize = () => onSummarize(choice ?? undefined);
  const view = (digest: CallDigest) => (
    <DigestView digest={digest} segments={segments} speakers={speakers} onSeek={onSeek} />
  );
  return (
    <>
      <header className="summary-head">
        <Icon name="sparkles" />
        <h2>{t('transcription.summary.title')}</h2>
        {visible && <MeetingKind kind={visible.digest.kind} />}
        {visible && (
          <CopyButton
            size="sm"
            label={t('transcription.summary.copy')}
            text={digestText(visible.digest, digestLabels(t, speakers))}
          />
        )}
        {state.status === 'none' && (
          <Button size="sm" icon="sparkles" onClick={summarize}>
            {t('transcription.summary.make')}
          </Button>
        )}
      </header>
      <div className="summary-body">
        {before}
        {isGenerating && (
          <div role="status" aria-live="polite" className="summary-progress">
            <SummaryTimer startedAt={state.startedAt} stage={state.stage} />
            {!state.draft && <ExpectedLines />}
          </div>
        )}
        {isGenerating && state.draft && <div aria-busy="true">{view(state.draft)}</div>}
        {visible && view(visible.digest)}
        {state.status === 'failed' && !visible && (
          <p role="alert" className="summary-failure">
            <Icon name="alertTriangle" size={14} />
            <FailureText error={state.error} />
          </p>
        )}
        {(state.status === 'skipped' || state.status === 'none') && (
          <p className="call-note">{t(`transcription.summary.${state.status}`)}</p>
        )}
      </div>
      {state.status === 'ready' && isStale && (
        <div role="status" className="summary-strip">
          <Icon name="alertTriangle" size={14} />
          <span>{t('transcription.summary.stale')}</span>
          <Button size="sm" icon="refresh" onClick={summarize}>
            {t('transcription.summary.update')}
          </Button>
        </div>
      )}
      {state.status === 'failed' && visible && (
        <div role="alert" className="summary-strip">
          <Icon name="alertTriangle" size={14} />
          <FailureText error={state.error} />
          <Button size="sm" icon="refresh" onClick={summarize}>
            {t('transcription.summary.retry')}
          </Button>
        </div>
      )}
      {visible && (
        <SummaryRegenerate
          ready={visible}
          choice={choice}
          onPick={pick}
          mayRewrite={state.status === 'ready' && !isStale}
          onSummarize={summarize}
        />
      )}
      {state.status === 'failed' && !visible && (
        <footer className="summary-foot">
          <SummaryModelPicker
            modelId={choice?.modelId || defaultModel || state.modelId || ''}
            choice={choice}
            onPick={pick}
          />
          <Button size="sm" variant="primary" icon="refresh" onClick={summarize}>
            {t('transcription.summary.retry')}
          </Button>
        </footer>
      )}
    </>
  );
}

/** Nothing for a meeting of no special kind, or of one that only a newer version knows. */
function MeetingKind({ kind }: { readonly kind: string | undefined }) {
  const t = useT();
  const key = `transcription.summary.kind.${kind}`;
  return hasTextKey(key) ? <span className="summary-kind">{t(key)}</span> : null;
}

function FailureText({ error }: { readonly error: string }) {
  const t = useT();
  return (
    <span>
      {t('transcription.summary.failed')} {t(summaryErrorKey(error))}
    </span>
  );
}

function ExpectedLines() {
  return EXPECTED_LINES.map(widths => (
    <div key={widths[0]} className="summary-expected">
      {widths.map(width => (
        <Skeleton key={width} width={width} />
      ))}
    </div>
  ));
}
