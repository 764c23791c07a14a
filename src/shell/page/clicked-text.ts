/** What a page has at the place of a click: its text, and whether that can be changed. */
import type { ClickedText } from './drawn-menu.ts';

/** A word that can be changed, and the way to do that. */
export interface ClickedWord {
  readonly text: string;
  replace(word: string): void;
}

type TextField = HTMLInputElement | HTMLTextAreaElement;

const WORD_BEFORE = /[\p{L}\p{M}'’-]*$/u;
const WORD_AFTER = /^[\p{L}\p{M}'’-]*/u;
/** Quotes and dashes around a word are none of its letters. */
const EDGES = /^['’-]+|['’-]+$/g;

export function clickedText(event: MouseEvent): ClickedText & { readonly clicked?: ClickedWord } {
  const target = event.composedPath()[0];
  const field = isTextField(target) ? target : undefined;
  const editable = field
    ? !field.readOnly && !field.disabled
    : target instanceof HTMLElement && target.isContentEditable;
  const selection = field ? selectedIn(field) : String(getSelection());
  const isSecret = field?.type === 'password';
  const clicked = editable && !isSecret ? wordAt(event, field) : undefined;
  const selected = selection !== '' && !isSecret;
  return {
    selection: isSecret ? '' : selection,
    editable,
    word: clicked?.text,
    ...(clicked && { clicked }),
    can: {
      undo: document.queryCommandEnabled('undo'),
      redo: document.queryCommandEnabled('redo'),
      cut: editable && selected,
      copy: selected,
      paste: editable,
      'select-all': field ? field.value !== '' : true,
    },
  };
}

function isTextField(target: EventTarget | undefined): target is TextField {
  if (target instanceof HTMLTextAreaElement) return true;
  // Only fields that hold text know a selection.
  return target instanceof HTMLInputElement && target.selectionStart !== null;
}

function selectedIn({ value, selectionStart, selectionEnd }: TextField): string {
  return value.slice(selectionStart ?? 0, selectionEnd ?? 0);
}

function wordAt({ clientX, clientY }: MouseEvent, field?: TextField): ClickedWord | undefined {
  const place = document.caretPositionFromPoint(clientX, clientY);
  const node = place?.offsetNode;
  if (!place || !node) return undefined;
  const content = field ? field.value : (node.textContent ?? '');
  const [begin, end] = wordAround(content, place.offset);
  if (begin === end) return undefined;
  const select = () => {
    if (field) field.setSelectionRange(begin, end);
    else getSelection()?.setBaseAndExtent(node, begin, node, end);
  };
  return {
    text: content.slice(begin, end),
    replace(word) {
      select();
      // The only way that the user can undo, and that the page hears of as of typing.
      document.execCommand('insertText', false, word);
    },
  };
}

function wordAround(content: string, offset: number): readonly [begin: number, end: number] {
  const before = WORD_BEFORE.exec(content.slice(0, offset))?.[0] ?? '';
  const after = WORD_AFTER.exec(content.slice(offset))?.[0] ?? '';
  const word = before + after;
  const begin = offset - before.length + (/^['’-]*/.exec(word)?.[0].length ?? 0);
  return [begin, begin + word.replace(EDGES, '').length];
}
