import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import {
  type FoundAcrossRoots,
  type FoundTexts,
  matchCount,
} from '../../../src/application/workspace/search/find-across-roots.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { Spinner } from '../../kit/spinner.tsx';

interface SearchSummaryProps {
  readonly text: string;
  readonly invalid: boolean;
  readonly answer: FoundAcrossRoots | null;
  readonly shown: readonly FoundTexts[];
  readonly busy: boolean;
}

/** How much was found, or why nothing could be. */
export function SearchSummary({ text, invalid, answer, shown, busy }: SearchSummaryProps) {
  const t = useT();
  const failed = invalid || Boolean(answer?.failure);
  const summary = invalid ? t('files.find.invalid') : text !== '' && answerText(t, answer, shown);
  return (
    <p className={classNames('text-search-summary', failed && 'is-failed')} role="status">
      {busy && <Spinner size={12} />}
      {summary}
    </p>
  );
}

function answerText(
  t: Translator,
  answer: FoundAcrossRoots | null,
  shown: readonly FoundTexts[],
): string {
  if (!answer) return '';
  const { failure, truncated, unsearched } = answer;
  if (failure) return errorMessageText(t, failure.cause);
  const found =
    shown.length === 0
      ? t('files.find.none')
      : t('files.search.summary', { count: matchCount(shown), files: shown.length });
  return [
    found,
    truncated && t('files.search.truncated'),
    unsearched.length > 0 && t('files.search.unsearched', { names: unsearched.join(', ') }),
  ]
    .filter(Boolean)
    .join(' ');
}
