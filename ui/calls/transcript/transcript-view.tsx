/** What was said in a call. It follows the sound, and every phrase can be corrected where it stands. */
import {
  memo,
  type RefObject,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import type { CallSpeaker, TranscriptSegment } from '../../../src/domain/calls/transcript.ts';
import type { AudioPlayer } from '../player/audio-player.ts';
import { PlaybackMarks } from './playback-marks.ts';
import { SegmentRow } from './segment-row.tsx';
import './transcript-view.css';

interface TranscriptViewProps {
  readonly segments: readonly TranscriptSegment[];
  readonly speakers: readonly CallSpeaker[];
  readonly player: AudioPlayer | null;
  readonly scroller: RefObject<HTMLElement | null>;
  /** The view scrolls to where the sound is. */
  readonly following: boolean;
  /** The user has scrolled elsewhere while it plays. */
  readonly onFollowLost: () => void;
  readonly onEdit: (segmentId: string, text: string) => void;
  /** A phrase was left. */
  readonly onCommit: () => void;
}

export const TranscriptView = memo(function TranscriptView({
  segments,
  speakers,
  player,
  scroller,
  following,
  onFollowLost,
  onEdit,
  onCommit,
}: TranscriptViewProps) {
  const root = useRef<HTMLDivElement>(null);
  const pill = useRef<HTMLDivElement>(null);
  const marks = useRef<PlaybackMarks>(null);
  useModifierLook(root);

  const show = useCallback(
    (time: number, anew = false) => {
      if (player) marks.current?.show({ time, ...player.state() }, anew);
    },
    [player],
  );
  const showAnew = useCallback(() => show(player?.time ?? 0, true), [player, show]);

  const begin = useEffectEvent(() => {
    if (!root.current || !pill.current) return;
    marks.current = new PlaybackMarks(root.current, pill.current, scroller.current, segments);
    marks.current.following = following;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: other phrases have other rows
  useLayoutEffect(() => {
    begin();
    showAnew();
  }, [segments, showAnew]);
  useLayoutEffect(() => {
    if (marks.current) marks.current.following = following;
    if (following) showAnew();
  }, [following, showAnew]);

  useEffect(() => {
    const view = root.current;
    if (!player || !view) return undefined;
    const showPlaying = () => view.classList.toggle('is-playing', player.state().playing);
    showPlaying();
    const stop = [player.onTime(time => show(time)), player.subscribe(showPlaying)];
    return () => {
      for (const end of stop) end();
    };
  }, [player, show]);
  useEffect(() => {
    if (!root.current) return undefined;
    const observer = new ResizeObserver(() => marks.current?.placeAgain());
    observer.observe(root.current);
    return () => observer.disconnect();
  }, []);

  useFollowLoss(scroller, player, marks, () => following && onFollowLost());

  const playFrom = useCallback((time: number) => player?.playFrom(time), [player]);
  return (
    <div ref={root} className="transcript">
      <div ref={pill} className="transcript-pill" hidden />
      {segments.map(segment => (
        <SegmentRow
          key={segment.id}
          segment={segment}
          speakers={speakers}
          onSeek={playFrom}
          onEdit={onEdit}
          onCommit={onCommit}
          onRebuilt={showAnew}
        />
      ))}
    </div>
  );
});

/** Whoever scrolls while it plays wants to read there. What we scroll ourselves doesn't count. */
function useFollowLoss(
  scroller: RefObject<HTMLElement | null>,
  player: AudioPlayer | null,
  marks: RefObject<PlaybackMarks | null>,
  onLost: () => void,
): void {
  const lose = useEffectEvent(() => {
    if (player?.state().playing) onLost();
  });
  useEffect(() => {
    const box = scroller.current;
    if (!box) return undefined;
    const end = new AbortController();
    const listening = { signal: end.signal, passive: true };
    box.addEventListener('wheel', () => lose(), listening);
    box.addEventListener('touchmove', () => lose(), listening);
    box.addEventListener('scroll', () => marks.current?.ownsScroll() || lose(), listening);
    // Whoever takes the scroll bar scrolls from there on.
    const take = ({ target, offsetX }: PointerEvent) => {
      if (target === box && offsetX >= box.clientWidth) marks.current?.scrollEnded();
    };
    box.addEventListener('pointerdown', take, listening);
    box.addEventListener('scrollend', () => marks.current?.scrollEnded(), listening);
    return () => {
      end.abort();
      marks.current?.scrollEnded();
    };
  }, [scroller, marks]);
}

/** With Ctrl or Cmd, words are there to be clicked. */
function useModifierLook(root: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const end = new AbortController();
    const { signal } = end;
    const look = (held: boolean) => root.current?.classList.toggle('is-picking', held);
    const follow = ({ ctrlKey, metaKey }: KeyboardEvent | PointerEvent) => look(ctrlKey || metaKey);
    for (const type of ['keydown', 'keyup', 'pointermove'] as const) {
      addEventListener(type, follow, { signal });
    }
    addEventListener('blur', () => look(false), { signal });
    return () => end.abort();
  }, [root]);
}
