/** Brings a phrase into view, and the sound to where it is said. */
import { type RefObject, useCallback, useEffect, useRef } from 'react';
import type { TranscriptSegment } from '../../../src/domain/calls/transcript.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { prefersReducedMotion } from '../../kit/reduced-motion.ts';
import type { AudioPlayer } from '../player/audio-player.ts';

const FLASH = 'is-flashed';
const FLASH_MS = 1400;

/** Answers whether the phrase is there. */
export type SeekToSegment = (segmentId: string) => boolean;

export function useSeekToSegment(
  segments: readonly TranscriptSegment[],
  player: AudioPlayer | null,
  scroller: RefObject<HTMLElement | null>,
): SeekToSegment {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  // Stays the same function while the user corrects phrases.
  const latest = useRef(segments);
  useEffect(() => {
    latest.current = segments;
  }, [segments]);
  return useCallback(
    segmentId => {
      const segment = latest.current.find(({ id }) => id === segmentId);
      const row = scroller.current?.querySelector(`[data-segment="${CSS.escape(segmentId)}"]`);
      if (!segment || !row) return false;
      player?.seek(segment.start);
      row.scrollIntoView({
        block: 'center',
        behavior: prefersReducedMotion() ? 'instant' : 'smooth',
      });
      clearTimeout(timer.current);
      for (const flashed of scroller.current?.querySelectorAll(`.${FLASH}`) ?? []) {
        flashed.classList.remove(FLASH);
      }
      row.classList.add(FLASH);
      timer.current = setTimeout(() => row.classList.remove(FLASH), FLASH_MS);
      return true;
    },
    [player, scroller],
  );
}

/** The user has come by a search. `ready`: it is known whether there is a sound. */
export function useSearchHitFocus(callId: string, ready: boolean, seek: SeekToSegment): void {
  const { calls } = useApp();
  const focus = useStore(({ transcriptionFocus: asked }) =>
    asked?.callId === callId ? asked : null,
  );
  useEffect(() => {
    if (!focus || !ready) return undefined;
    const frame = requestAnimationFrame(() => {
      if (seek(focus.segmentId)) calls.focusDone(focus.seq);
    });
    return () => cancelAnimationFrame(frame);
  }, [calls, focus, ready, seek]);
}
