/** Shows that a recording hears who speaks. */
import { useState } from 'react';
import type { AudioChannel } from '../../../src/domain/calls/recording.ts';
import { useStore } from '../../app/app-context.tsx';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import './live-levels.css';

const HEARD = 0.15;
/** People pause between words. */
const HOLD_MS = 1500;
const CLOCK_MS = 500;
/** Speech rarely comes near the loudest that a microphone can take. */
const GAIN = 1.4;

/** Of a meeting there is the microphone alone. */
export function LiveLevels({ meeting = false }: { readonly meeting?: boolean }) {
  const t = useT();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for what can be filled in
    <div role="group" className="live-levels" aria-label={t('transcription.live.levels')}>
      <Level channel="me" />
      {!meeting && <Level channel="them" />}
    </div>
  );
}

function Level({ channel }: { readonly channel: AudioChannel }) {
  const t = useT();
  const levels = useStore(state => state.transcriptionLevels);
  const level = levels?.[channel] ?? 0;
  const now = useNow(CLOCK_MS);
  const [last, setLast] = useState({ levels, heardAt: 0 });
  if (last.levels !== levels) {
    setLast({ levels, heardAt: level >= HEARD ? Date.now() : last.heardAt });
  }
  const isHeard = level >= HEARD || now - last.heardAt < HOLD_MS;
  const percent = Math.round(Math.min(1, level * GAIN) * 100);
  return (
    <span className={classNames('live-level', isHeard && 'is-heard')}>
      <span className="live-level-meter" aria-hidden="true">
        <span style={{ scale: `${percent}% 1` }} />
      </span>
      {t(`transcription.live.${isHeard ? 'heard' : 'quiet'}.${channel}`)}
    </span>
  );
}
