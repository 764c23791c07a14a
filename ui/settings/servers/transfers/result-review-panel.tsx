import { transferConflictKey } from '../../../../src/application/texts/screen-error-texts.ts';
import type { ResultReview } from '../../../../src/domain/servers/result-reviews.ts';
import { useT } from '../../../app/use-t.ts';
import { Button } from '../../../kit/button.tsx';
import { Callout } from '../../../kit/callout.tsx';
import { FileChoice } from './file-choice.tsx';

interface ResultReviewPanelProps {
  readonly review: ResultReview;
  readonly busy: boolean;
  readonly selected: ReadonlySet<string>;
  readonly onSelected: (selected: ReadonlySet<string>) => void;
  readonly onApply: () => void;
  readonly onCancel: () => void;
}

/** What a task would change in the user's folder. */
export function ResultReviewPanel({
  review: { files, state, executableMode },
  busy,
  selected,
  onSelected,
  onApply,
  onCancel,
}: ResultReviewPanelProps) {
  const t = useT();
  const changes = files.filter(({ disposition }) => disposition !== 'unchanged');
  const isOpen = !busy && state === 'review';
  if (changes.length === 0) {
    return (
      <section className="server-part" aria-label={t('remote.transfer.reviewTitle')}>
        <Callout title={t('remote.transfer.reviewTitle')}>{t('remote.transfer.noChanges')}</Callout>
        <div className="server-buttons">
          <Button variant="ghost" size="sm" onClick={onCancel}>
            {t('common.close')}
          </Button>
        </div>
      </section>
    );
  }
  return (
    <section className="server-part" aria-label={t('remote.transfer.reviewTitle')}>
      <Callout title={t('remote.transfer.reviewTitle')}>{t('remote.transfer.applyHint')}</Callout>
      {executableMode === 'unsupported' && (
        <Callout>{t('remote.transfer.executableUnsupported')}</Callout>
      )}
      <FileChoice
        files={changes.map(({ path, disposition, reason }) => ({
          path,
          note: [
            t(`remote.transfer.disposition.${disposition}`),
            ...(reason === null ? [] : [t(transferConflictKey(reason))]),
          ].join(' · '),
          disabled: disposition === 'conflict',
        }))}
        picked={selected}
        disabled={!isOpen}
        onPicked={onSelected}
      />
      <div className="server-buttons">
        <Button size="sm" busy={busy} disabled={!isOpen || selected.size === 0} onClick={onApply}>
          {t('remote.transfer.apply')}
        </Button>
        <Button variant="ghost" size="sm" disabled={busy} onClick={onCancel}>
          {t('common.cancel')}
        </Button>
      </div>
    </section>
  );
}
