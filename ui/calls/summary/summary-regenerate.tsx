import { relativeTimeText } from '../../../src/application/texts/formats.ts';
import type { DigestChoice, ReadyDigest } from '../../../src/domain/calls/call-digest.ts';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { SummaryModelPicker } from './summary-model-picker.tsx';

const AGE_REFRESH_MS = 30_000;

interface SummaryRegenerateProps {
  readonly ready: ReadyDigest;
  readonly choice: DigestChoice | null;
  readonly onPick: (choice: DigestChoice) => void;
  /** One that no longer fits its transcript is brought up to date elsewhere. */
  readonly mayRewrite: boolean;
  readonly onSummarize: () => void;
}

/** Who wrote the summary and when, and the way to have another model write it. */
export function SummaryRegenerate({
  ready,
  choice,
  onPick,
  mayRewrite,
  onSummarize,
}: SummaryRegenerateProps) {
  const t = useT();
  const now = useNow(AGE_REFRESH_MS);
  const { modelId, reasoningEffort = null, chosen, createdAt } = ready;
  const isOther =
    choice !== null &&
    (choice.modelId !== modelId || choice.reasoningEffort !== reasoningEffort || !chosen);
  return (
    <footer className="summary-foot">
      <SummaryModelPicker modelId={choice?.modelId ?? modelId} choice={choice} onPick={onPick} />
      {!isOther && <span className="summary-age">{relativeTimeText(t, createdAt, now)}</span>}
      {mayRewrite && (
        <Button
          size="sm"
          variant={isOther ? 'primary' : 'ghost'}
          icon="refresh"
          onClick={onSummarize}
        >
          {t('transcription.summary.regenerate')}
        </Button>
      )}
    </footer>
  );
}
