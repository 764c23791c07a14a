import { memo } from 'react';
import type { CallChapter } from '../../../src/domain/calls/call-digest.ts';
import { clockOf } from '../../../src/domain/calls/clock.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import type { AudioPlayer } from './audio-player.ts';
import { useCurrentChapter } from './use-player.ts';
import './chapters-list.css';

interface ChaptersListProps {
  readonly chapters: readonly CallChapter[];
  readonly stale: boolean;
  readonly player: AudioPlayer | null;
  readonly onSeek: (segmentId: string) => void;
}

export const ChaptersList = memo(function ChaptersList({
  chapters,
  stale,
  player,
  onSeek,
}: ChaptersListProps) {
  const t = useT();
  const current = useCurrentChapter(player, chapters);
  if (chapters.length === 0) return null;
  return (
    <section className="chapters" aria-label={t('transcription.chapters.title')}>
      <h3>{t('transcription.chapters.title')}</h3>
      {stale && (
        <p className="chapters-stale">
          <Icon name="alertTriangle" size={14} />
          {t('transcription.chapters.stale')}
        </p>
      )}
      <ol>
        {chapters.map(({ id, segmentId, start, title, summary }, index) => (
          <li key={id}>
            <button
              type="button"
              className={classNames('chapter', index === current && 'is-current')}
              aria-current={index === current || undefined}
              onClick={() => onSeek(segmentId)}
            >
              <span className="chapter-start">{clockOf(start)}</span>{' '}
              <span className="chapter-title">{title}</span>
              {summary && <span className="chapter-summary"> {summary}</span>}
            </button>
          </li>
        ))}
      </ol>
    </section>
  );
});
