import { Fragment, useLayoutEffect, useRef } from 'react';
import { matchedRange } from '../../src/application/search/matched-range.ts';
import type { SearchResult } from '../../src/application/search/rank-results.ts';
import type { SearchKind } from '../../src/application/search/search-corpus.ts';
import { relativeTimeText } from '../../src/application/texts/formats.ts';
import { useT } from '../app/use-t.ts';
import { classNames } from '../kit/class-names.ts';
import { PaneEmpty } from '../kit/empty-state.tsx';
import { Icon } from '../kit/icon.tsx';
import { IconLabel } from '../kit/icon-label.tsx';
import type { IconName } from '../kit/icon-paths.ts';

const KIND_ICONS: Readonly<Record<SearchKind, IconName>> = {
  chat: 'list',
  project: 'folder',
  scheduled: 'clock',
  decision: 'split',
};

interface SearchResultListProps {
  readonly id: string;
  readonly results: readonly SearchResult[];
  readonly active: SearchResult | undefined;
  readonly query: string;
  /** With a heading wherever the kind changes. */
  readonly grouped: boolean;
  readonly waiting: boolean;
  /** The moment that ages are counted from. */
  readonly now: number;
  readonly onActivate: (id: string) => void;
  readonly onOpen: (result: SearchResult) => void;
}

export function SearchResultList({
  id,
  results,
  active,
  query,
  grouped,
  waiting,
  now,
  onActivate,
  onOpen,
}: SearchResultListProps) {
  const t = useT();
  const list = useRef<HTMLDivElement>(null);
  const isTyped = query.trim() !== '';

  // biome-ignore lint/correctness/useExhaustiveDependencies: another row is to be seen
  useLayoutEffect(() => {
    list.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
  }, [active?.id]);

  const headingOf = (result: SearchResult, index: number) => {
    if (!isTyped) return index === 0 ? t('search.recent') : null;
    const { kind } = result.entry;
    const isNew = grouped && results[index - 1]?.entry.kind !== kind;
    return isNew ? t(`search.scope.${kind}`) : null;
  };

  return (
    <div
      ref={list}
      id={id}
      className="search-results"
      role="listbox"
      aria-label={t('search.title')}
    >
      {results.length === 0 && !waiting && (
        <PaneEmpty icon="search" hint={t(isTyped ? 'search.nothing' : 'search.empty')} />
      )}
      {results.map((result, index) => {
        const heading = headingOf(result, index);
        return (
          <Fragment key={result.id}>
            {heading && (
              <div role="presentation" className="search-heading">
                {heading}
              </div>
            )}
            {/* biome-ignore lint/a11y/useKeyWithClickEvents: the field has the focus and hears the keys */}
            {/* biome-ignore lint/a11y/useFocusableInteractive: likewise */}
            <div
              id={`${id}-${result.id}`}
              role="option"
              aria-selected={result === active}
              className={classNames('search-result', result === active && 'is-active')}
              onMouseMove={() => {
                if (result !== active) onActivate(result.id);
              }}
              onClick={() => onOpen(result)}
            >
              <ResultCells result={result} query={query} now={now} />
            </div>
          </Fragment>
        );
      })}
    </div>
  );
}

interface ResultCellsProps {
  readonly result: SearchResult;
  readonly query: string;
  readonly now: number;
}

function ResultCells({ result, query, now }: ResultCellsProps) {
  const t = useT();
  const { entry, detail, byMessage } = result;
  const { place, updatedAt } = entry;
  return (
    <>
      <Icon name={KIND_ICONS[entry.kind]} />
      <span className="search-result-text">
        <span className="search-result-title">
          <Marked text={entry.title} query={query} />
        </span>
        {detail && (
          <span className="search-result-detail">
            {byMessage && <span className="search-result-tag">{t('search.inMessage')}</span>}
            {byMessage ? <Marked text={detail} query={query} /> : detail}
          </span>
        )}
      </span>
      {place && (
        <IconLabel
          className="search-result-meta"
          icon={place.icon}
          text={place.name}
          title={place.title}
        />
      )}
      {updatedAt !== 0 && (
        <span className="search-result-meta">{relativeTimeText(t, updatedAt, now)}</span>
      )}
    </>
  );
}

function Marked({ text, query }: { readonly text: string; readonly query: string }) {
  const range = matchedRange(text, query);
  if (!range) return text;
  const [start, end] = range;
  return (
    <>
      {text.slice(0, start)}
      <mark>{text.slice(start, end)}</mark>
      {text.slice(end)}
    </>
  );
}
