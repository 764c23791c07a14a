import { useState } from 'react';
import { createPortal } from 'react-dom';
import type { CallChapter } from '../../../src/domain/calls/call-digest.ts';
import { clockOf } from '../../../src/domain/calls/clock.ts';
import type { AudioPlayer } from './audio-player.ts';
import './chapter-marks.css';

interface ChapterMarksProps {
  readonly chapters: readonly CallChapter[];
  readonly total: number;
  readonly player: AudioPlayer | null;
}

interface ShownTip {
  readonly chapter: CallChapter;
  readonly left: number;
  readonly top: number;
}

/** Where on the track the chapters begin. The first one begins with the call. */
export function ChapterMarks({ chapters, total, player }: ChapterMarksProps) {
  const [tip, setTip] = useState<ShownTip | null>(null);
  if (total <= 0) return null;
  const show = (chapter: CallChapter, mark: HTMLElement) => {
    const { left, width, top } = mark.getBoundingClientRect();
    setTip({ chapter, left: left + width / 2, top });
  };
  const hide = () => setTip(null);
  return (
    <>
      {chapters.slice(1).map(chapter => (
        <button
          key={chapter.id}
          type="button"
          tabIndex={-1}
          className="chapter-mark"
          style={{ left: `${Math.min(100, (chapter.start / total) * 100)}%` }}
          aria-label={`${clockOf(chapter.start)} ${chapter.title}`}
          disabled={player === null}
          onClick={() => player?.seek(chapter.start)}
          onPointerEnter={({ currentTarget }) => show(chapter, currentTarget)}
          onPointerLeave={hide}
          onFocus={({ currentTarget }) => {
            if (currentTarget.matches(':focus-visible')) show(chapter, currentTarget);
          }}
          onBlur={hide}
        />
      ))}
      {tip &&
        createPortal(
          <div
            ref={openInTopLayer}
            popover="manual"
            aria-hidden="true"
            className="chapter-tip"
            style={{ left: tip.left, top: tip.top }}
          >
            <strong>{clockOf(tip.chapter.start)}</strong> {tip.chapter.title}
          </div>,
          document.body,
        )}
    </>
  );
}

function openInTopLayer(element: HTMLElement | null): void {
  element?.showPopover();
}
