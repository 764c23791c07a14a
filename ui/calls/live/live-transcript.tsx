/** The last phrases that a recording has heard, while the real transcript is still to come. */
import { useLayoutEffect, useRef } from 'react';
import { clockOf } from '../../../src/domain/calls/clock.ts';
import type { LiveSegment } from '../../../src/domain/calls/recording.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import './live-transcript.css';

const SHOWN = 6;
const NOTHING: readonly LiveSegment[] = [];

interface LiveTranscriptProps {
  readonly callId: string;
  /** The recording is over. */
  readonly finished?: boolean;
}

export function LiveTranscript({ callId, finished = false }: LiveTranscriptProps) {
  const t = useT();
  const heard = useStore(({ transcriptionLive: live }) =>
    live?.callId === callId ? live.segments : NOTHING,
  );
  const phrases = heard.slice(-SHOWN);
  const list = useRef<HTMLDivElement>(null);
  const lastId = phrases.at(-1)?.id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new phrase stands at the end
  useLayoutEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [callId, lastId]);
  return (
    <section className="live-transcript" aria-label={t('transcription.live.title')}>
      <p className="live-transcript-head">
        <Icon name="wave" size={14} />
        {t(finished ? 'transcription.live.draftAfter' : 'transcription.live.draft')}
      </p>
      <div ref={list} className="live-transcript-lines" aria-live="polite">
        {phrases.length === 0 && <p>{t('transcription.live.waiting')}</p>}
        {phrases.map(phrase => (
          <LiveLine key={phrase.id} phrase={phrase} />
        ))}
      </div>
    </section>
  );
}

function LiveLine({ phrase: { channel, start, text } }: { readonly phrase: LiveSegment }) {
  const t = useT();
  return (
    <p className="live-line">
      <span className="live-line-who">
        {t(`transcription.live.${channel}`)} <span>{clockOf(start)}</span>
      </span>{' '}
      {text}
    </p>
  );
}
