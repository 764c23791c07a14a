/**
 * The text of a phrase, edited in place. Its words are elements that no component knows: whoever draws
 * them anew while the user types throws the caret out.
 */
import {
  type FormEvent,
  type KeyboardEvent,
  type MouseEvent,
  memo,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import type { TranscriptSegment } from '../../../src/domain/calls/transcript.ts';
import { onOneLine } from '../../../src/shared/plain-text.ts';

interface SegmentTextProps {
  readonly segment: TranscriptSegment;
  readonly label: string;
  readonly onSeek: (time: number) => void;
  readonly onEdit: (segmentId: string, text: string) => void;
  readonly onCommit: () => void;
  /** The words are other elements now, or no longer those that were said. */
  readonly onRebuilt: () => void;
}

export const SegmentText = memo(function SegmentText({
  segment,
  label,
  onSeek,
  onEdit,
  onCommit,
  onRebuilt,
}: SegmentTextProps) {
  const { id, text, words, start } = segment;
  const field = useRef<HTMLDivElement>(null);
  /** What the user has typed, until the store holds it. */
  const typed = useRef<string | null>(null);
  const waits = useRef(false);

  const build = useEffectEvent(() => {
    const element = field.current;
    if (!element) return;
    waits.current = false;
    delete element.dataset.edited;
    element.replaceChildren(...(words.length > 0 ? wordElements(segment) : [text]));
    onRebuilt();
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: only other words need other elements
  useLayoutEffect(() => {
    if (typed.current !== null && typed.current !== onOneLine(text)) return;
    typed.current = null;
    if (document.activeElement === field.current) waits.current = true;
    else build();
  }, [text, words]);

  const edit = (element: HTMLElement, isComposing: boolean) => {
    typed.current = onOneLine(element.textContent);
    if (element.dataset.edited === undefined) {
      element.dataset.edited = '';
      onRebuilt();
    }
    if (!isComposing) onEdit(id, typed.current);
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a field of the browser has no words that can be marked
    <div
      ref={field}
      role="textbox"
      aria-multiline={false}
      aria-label={label}
      tabIndex={0}
      contentEditable="plaintext-only"
      spellCheck={false}
      className="segment-text"
      onBeforeInput={keepOnOneLine}
      onInput={({ currentTarget, nativeEvent }) =>
        edit(currentTarget, (nativeEvent as InputEvent).isComposing)
      }
      onCompositionEnd={({ currentTarget }) => edit(currentTarget, false)}
      onKeyDown={leaveByKey}
      onBlur={() => {
        onCommit();
        if (waits.current && typed.current === null) build();
      }}
      onMouseDown={event => {
        if (isPick(event)) event.preventDefault();
      }}
      onClick={event => {
        if (!isPick(event)) return;
        const index = (event.target as Element).closest<HTMLElement>('[data-word]')?.dataset.word;
        if (index === undefined) return;
        const isEdited = event.currentTarget.dataset.edited !== undefined;
        onSeek((isEdited ? undefined : words[Number(index)]?.start) ?? start);
      }}
    />
  );
});

function wordElements({ words }: TranscriptSegment): readonly (Node | string)[] {
  return words.flatMap(({ text }, index) => {
    const word = document.createElement('span');
    word.dataset.word = String(index);
    word.textContent = text;
    return index === 0 ? [word] : [' ', word];
  });
}

function keepOnOneLine(event: FormEvent<HTMLElement>): void {
  const { inputType, data, dataTransfer } = event.nativeEvent as InputEvent;
  if (inputType === 'insertParagraph' || inputType === 'insertLineBreak') event.preventDefault();
  const text = data ?? dataTransfer?.getData('text/plain') ?? '';
  if (!/[\r\n]/.test(text)) return;
  event.preventDefault();
  // The only way that the user can undo.
  document.execCommand('insertText', false, text.replace(/\s+/g, ' '));
}

function leaveByKey(event: KeyboardEvent<HTMLElement>): void {
  if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
  event.preventDefault();
  event.stopPropagation();
  event.currentTarget.blur();
}

function isPick({ ctrlKey, metaKey }: MouseEvent): boolean {
  return ctrlKey || metaKey;
}
