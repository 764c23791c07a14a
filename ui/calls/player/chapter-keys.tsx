import { chapterSeekTarget } from '../../../src/domain/calls/chapters.ts';
import { shortcutKey } from '../../../src/shared/shortcut-key.ts';
import { useT } from '../../app/use-t.ts';
import { useWindowKeys } from '../../app/use-window-keys.ts';
import { isEditableTarget } from '../../kit/editable-target.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { isOverlayOpen } from '../../kit/overlays/overlay-stack.ts';
import type { AudioPlayer } from './audio-player.ts';

interface ChapterKeysProps {
  readonly chapters: readonly { readonly start: number }[];
  readonly player: AudioPlayer | null;
}

/** Steps from chapter to chapter, also by the brackets on the keyboard. */
export function ChapterKeys({ chapters, player }: ChapterKeysProps) {
  const t = useT();
  const isShown = chapters.length > 1;
  const step = (direction: 1 | -1): boolean => {
    const target = player && chapterSeekTarget(chapters, player.time, direction);
    if (target === null) return false;
    player?.seek(target);
    return true;
  };
  useWindowKeys(
    event => {
      const direction = { '[': -1, ']': 1 }[shortcutKey(event)] as 1 | -1 | undefined;
      if (!direction || event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey) {
        return;
      }
      if (isEditableTarget(document.activeElement) || isOverlayOpen()) return;
      if (step(direction)) event.preventDefault();
    },
    isShown && player !== null,
  );
  if (!isShown) return null;
  return (
    <>
      <IconButton
        icon="skipBack"
        label={`${t('transcription.player.prevChapter')} ([)`}
        disabled={player === null}
        onClick={() => step(-1)}
      />
      <IconButton
        icon="skipForward"
        label={`${t('transcription.player.nextChapter')} (])`}
        disabled={player === null}
        onClick={() => step(1)}
      />
    </>
  );
}
