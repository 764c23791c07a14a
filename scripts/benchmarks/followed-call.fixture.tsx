/** The transcript of a call of any length, which follows its sound. */
import { useRef } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { transcript } from '../../test/support/records/calls.ts';
import { silentWav } from '../../test/support/sound/silent-wav.ts';
import { silentApp } from '../../test/support/window/silent-app.ts';
import { AppProvider } from '../../ui/app/app-context.tsx';
import { AudioPlayer } from '../../ui/calls/player/audio-player.ts';
import { CallTimeline } from '../../ui/calls/player/call-timeline.tsx';
import { TranscriptView } from '../../ui/calls/transcript/transcript-view.tsx';
import '../../ui/tokens.css';
import '../../ui/base.css';

const PHRASE_SECONDS = 5;
const SPEAKERS = ['me', 's1', 's2'].map(id => ({ id, name: null }));

const app = await silentApp();
const nothing = () => {};

function Call({ seconds, player }: { readonly seconds: number; readonly player: AudioPlayer }) {
  const scroller = useRef<HTMLDivElement>(null);
  const phrases = Array.from({ length: seconds / PHRASE_SECONDS }, (_, index) => {
    return `${SPEAKERS[index % 3]?.id}: what was said here takes about twelve words and then some`;
  });
  const scale = <Timed extends { readonly start: number; readonly end: number }>(timed: Timed) => ({
    ...timed,
    start: timed.start * PHRASE_SECONDS,
    end: timed.end * PHRASE_SECONDS,
  });
  const segments = transcript(...phrases).map(phrase => ({
    ...scale(phrase),
    words: phrase.words.map(scale),
  }));
  return (
    <div style={{ display: 'flex', flexDirection: 'column', height: '100vh' }}>
      <div ref={scroller} style={{ flex: 1, overflowY: 'auto' }}>
        <TranscriptView
          segments={segments}
          speakers={SPEAKERS}
          player={player}
          scroller={scroller}
          following
          onFollowLost={nothing}
          onEdit={nothing}
          onCommit={nothing}
        />
      </div>
      <CallTimeline
        player={player}
        segments={segments}
        speakers={SPEAKERS}
        fallbackDuration={seconds}
      />
    </div>
  );
}

/** Plays from the middle of a call. */
async function play(seconds: number): Promise<void> {
  const sound = URL.createObjectURL(new Blob([silentWav(seconds)], { type: 'audio/wav' }));
  const player = new AudioPlayer(sound, seconds);
  flushSync(() =>
    createRoot(document.getElementById('root') as HTMLElement).render(
      <AppProvider value={{ app }}>
        <Call seconds={seconds} player={player} />
      </AppProvider>,
    ),
  );
  player.seek(seconds / 2);
  await player.play();
}

Object.assign(window, { play });
