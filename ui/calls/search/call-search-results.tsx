/** The calls in which the words stand, and where in them. */
import {
  callTitle,
  formatCallDuration,
  formatCallMoment,
  speakerLabelText,
} from '../../../src/application/calls/call-texts.ts';
import type { CallSearchEntry, CallSearchMatch } from '../../../src/domain/calls/call-search.ts';
import { clockOf } from '../../../src/domain/calls/clock.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import { Icon } from '../../kit/icon.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { stableKeys } from '../stable-keys.ts';
import { HitText } from './hit-text.tsx';
import './call-search-results.css';

export function CallSearchResults({ query }: { readonly query: string }) {
  const t = useT();
  const { calls } = useApp();
  const search = useStore(state => state.callSearch);
  if (!search || search.query !== query || search.status === 'searching') {
    return <LoadingBox className="page-empty" size={18} label={t('transcription.searching')} />;
  }
  if (search.status === 'failed') {
    return (
      <EmptyState icon="alertCircle" title={t('transcription.searchFailed')}>
        <Button size="sm" icon="refresh" onClick={() => void calls.search(query)}>
          {t('common.retry')}
        </Button>
      </EmptyState>
    );
  }
  const { results } = search;
  if (results.length === 0) {
    return <EmptyState icon="search" title={t('transcription.nothingFound')} />;
  }
  const heading = t('transcription.searchCount', { count: results.length });
  return (
    <section className="found-calls" aria-label={heading}>
      <h2>{heading}</h2>
      <ul>
        {results.map(result => (
          <FoundCall key={result.callId} result={result} />
        ))}
      </ul>
    </section>
  );
}

function FoundCall({ result }: { readonly result: CallSearchEntry }) {
  const t = useT();
  const { calls } = useApp();
  const { callId, title, appName, startedAt, durationSec, hits, total } = result;
  const inTitle = hits.find(({ field }) => field === 'title');
  const others = hits.filter(({ field }) => field !== 'title');
  const firstPhrase = hits.find(({ segmentId }) => segmentId !== null)?.segmentId ?? null;
  const facts = [
    formatCallMoment(startedAt, t.language),
    formatCallDuration(t, durationSec),
    appName,
  ];
  return (
    <li className="found-call">
      <button
        type="button"
        className="found-call-main"
        onClick={() => calls.openHit(callId, firstPhrase)}
      >
        <span className="found-call-title">
          {inTitle ? (
            <HitText text={inTitle.snippet} ranges={inTitle.ranges} />
          ) : (
            callTitle(t, { title, appName, appId: null })
          )}
        </span>
        <span className="found-call-facts">{facts.filter(Boolean).join(' · ')}</span>
      </button>
      {stableKeys(others, keyOf).map(({ item, key }) => (
        <FoundPlace key={key} callId={callId} hit={item} />
      ))}
      {total > hits.length && (
        <p className="found-call-rest">
          {t('transcription.hit.more', { count: total - hits.length })}
        </p>
      )}
    </li>
  );
}

interface FoundPlaceProps {
  readonly callId: string;
  readonly hit: CallSearchMatch;
}

function FoundPlace({ callId, hit }: FoundPlaceProps) {
  const t = useT();
  const { calls } = useApp();
  const { field, segmentId, start, speaker, speakerName, snippet, ranges } = hit;
  const time = start === null ? null : clockOf(start);
  const where = (field === 'summary' || field === 'chapter') && t(`transcription.hit.${field}`);
  const who = speaker && (speakerName ?? speakerLabelText(t, [], speaker));
  const content = (
    <>
      <span className="found-place-time">{time ?? <Icon name="sparkles" size={12} />}</span>
      <span>
        {where && <span className="found-place-where">{where} · </span>}
        {who && <span className="found-place-where">{who}: </span>}
        <HitText text={snippet} ranges={ranges} />
      </span>
    </>
  );
  if (segmentId === null) return <p className="found-place">{content}</p>;
  const label = time === null ? '' : `${t('transcription.hit.open', { time })}: `;
  return (
    <button
      type="button"
      className="found-place"
      aria-label={label + snippet}
      onClick={() => calls.openHit(callId, segmentId)}
    >
      {content}
    </button>
  );
}

function keyOf({ field, segmentId, start, speaker, snippet }: CallSearchMatch): string {
  return JSON.stringify(
    field === 'segment' && segmentId !== null
      ? [field, segmentId]
      : [field, segmentId, start, speaker, snippet],
  );
}
