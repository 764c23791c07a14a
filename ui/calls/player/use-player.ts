import { useCallback, useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
import { chapterIndexAt } from '../../../src/domain/calls/chapters.ts';
import { AudioPlayer, type PlayerState } from './audio-player.ts';

const SILENT: PlayerState = { playing: false, rate: 1, duration: 0, seq: 0 };

/** Null until there is an address. It goes on when that changes, and ends with the component. */
export function usePlayer(url: string | null, fallbackDuration: number): AudioPlayer | null {
  const [player, setPlayer] = useState<AudioPlayer | null>(null);
  const make = useEffectEvent(() => (url === null ? null : new AudioPlayer(url, fallbackDuration)));
  const hasSound = url !== null;
  useEffect(() => {
    if (!hasSound) return undefined;
    const made = make();
    setPlayer(made);
    return () => {
      made?.dispose();
      setPlayer(null);
    };
  }, [hasSound]);
  useEffect(() => {
    if (url !== null) player?.moveTo(url);
  }, [player, url]);
  return player;
}

export function usePlayerState(player: AudioPlayer | null): PlayerState {
  const subscribe = useCallback(
    (listener: () => void) => player?.subscribe(listener) ?? (() => {}),
    [player],
  );
  return useSyncExternalStore(subscribe, () => player?.state() ?? SILENT);
}

/** Draws anew only when the value changes, and not with every tick. */
export function usePlayerTime<Value>(
  player: AudioPlayer | null,
  valueAt: (seconds: number) => Value,
  without: Value,
): Value {
  const subscribe = useCallback(
    (listener: () => void) => player?.onTime(listener) ?? (() => {}),
    [player],
  );
  return useSyncExternalStore(subscribe, () => (player ? valueAt(player.time) : without));
}

/** Its index; -1 before the first. */
export function useCurrentChapter(
  player: AudioPlayer | null,
  chapters: readonly { readonly start: number }[],
): number {
  return usePlayerTime(player, time => chapterIndexAt(chapters, time), -1);
}
