import { useState } from 'react';
import { digestOwnerName } from '../../../src/application/calls/call-discussion.ts';
import { speakerLabelText } from '../../../src/application/calls/call-texts.ts';
import type { DigestItem, DigestSection } from '../../../src/domain/calls/call-digest.ts';
import { clockOf } from '../../../src/domain/calls/clock.ts';
import { digestOwner } from '../../../src/domain/calls/digest-text.ts';
import type { CallSpeaker, TranscriptSegment } from '../../../src/domain/calls/transcript.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { SpeakerDot } from '../speaker-dot.tsx';

interface DigestItemRowProps {
  readonly item: DigestItem;
  readonly section: DigestSection;
  /** The phrase behind it, if it is still there. */
  readonly segment: TranscriptSegment | undefined;
  readonly speakers: readonly CallSpeaker[];
  readonly onSeek: (segmentId: string) => void;
}

export function DigestItemRow({ item, section, segment, speakers, onSeek }: DigestItemRowProps) {
  const t = useT();
  const [open, setOpen] = useState(false);
  const isTask = section === 'tasks';
  const { text, speaker, clarify } = item;
  const quote = useQuoteText(item, segment, speakers);
  const seekLabel = segment && t('transcription.summary.seek', { time: clockOf(segment.start) });
  return (
    <li className={classNames('digest-item', isTask && 'is-task')}>
      <div className="digest-item-text">
        {text}
        {!isTask && speaker && <Speaker speakers={speakers} id={speaker} />}
        {section === 'questions' && clarify && (
          <span className="digest-clarify" title={clarify}>
            <Icon name="messageSquare" size={12} />
            {t('transcription.summary.clarify')}
          </span>
        )}
        {isTask && <TaskFacts item={item} speakers={speakers} />}
        {open && quote && <q className="digest-quote">{quote}</q>}
      </div>
      <div className="digest-item-actions">
        {quote && (
          <IconButton
            icon="quote"
            size="xs"
            active={open}
            label={t(open ? 'transcription.summary.hideQuote' : 'transcription.summary.showQuote')}
            onClick={() => setOpen(!open)}
          />
        )}
        {segment && (
          <button
            type="button"
            className="digest-seek"
            aria-label={seekLabel}
            title={[seekLabel, quote].filter(Boolean).join('\n')}
            onClick={() => onSeek(segment.id)}
          >
            {clockOf(segment.start)}
          </button>
        )}
      </div>
    </li>
  );
}

/** What was said, word for word, and by whom. */
function useQuoteText(
  { quote, speaker }: DigestItem,
  segment: TranscriptSegment | undefined,
  speakers: readonly CallSpeaker[],
): string | null {
  const t = useT();
  const text = quote?.trim();
  if (!text) return null;
  const id = segment?.speaker ?? speaker;
  return id
    ? t('transcription.quoteBy', { text, who: speakerLabelText(t, speakers, id) })
    : t('transcription.quote', { text });
}

interface TaskFactsProps {
  readonly item: DigestItem;
  readonly speakers: readonly CallSpeaker[];
}

function TaskFacts({ item, speakers }: TaskFactsProps) {
  const t = useT();
  const owner = digestOwner(item);
  const isSpeaker = owner !== null && speakers.some(({ id }) => id === owner);
  return (
    <span className="digest-task-facts">
      {isSpeaker ? (
        <Speaker speakers={speakers} id={owner} />
      ) : (
        <span className={owner === null ? 'is-missing' : undefined}>
          {digestOwnerName(t, speakers, item) ?? t('transcription.summary.noOwner')}
        </span>
      )}
      <span className={item.due ? undefined : 'is-missing'}>
        {item.due || t('transcription.summary.noDue')}
      </span>
    </span>
  );
}

function Speaker({
  speakers,
  id,
}: {
  readonly speakers: readonly CallSpeaker[];
  readonly id: string;
}) {
  const t = useT();
  return (
    <span className="digest-speaker">
      <SpeakerDot speakers={speakers} id={id} />
      {speakerLabelText(t, speakers, id)}
    </span>
  );
}
