/** The browser copies only what is drawn; a selection over windowed lists means the rest as well. */

const undrawnTexts = new WeakMap<Element, () => readonly string[]>();

/** What parts the rows of a list, by their element: pieces of running text, lines, or paragraphs. */
const SEPARATORS: Readonly<Record<string, string>> = { span: '', li: '\n', tbody: '\n' };
const PARAGRAPH = '\n\n';

/** The placeholder stands for the texts of these rows until the returned function is called. */
export function standInForTexts(placeholder: Element, texts: () => readonly string[]): () => void {
  undrawnTexts.set(placeholder, texts);
  return () => undrawnTexts.delete(placeholder);
}

/** Null when all that is selected in the container is drawn: the browser's own copy is whole then. */
export function selectedText(container: Element): string | null {
  const selection = getSelection();
  if (!selection?.anchorNode || !selection.focusNode || selection.isCollapsed) return null;
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
  const rest = selection.getRangeAt(0).cloneRange();
  const placeholders = [...container.querySelectorAll('.virtual-row')].filter(
    row => undrawnTexts.has(row) && rest.intersectsNode(row),
  );
  if (placeholders.length === 0) return null;

  const text = new JoinedText();
  for (const placeholder of placeholders) {
    const before = rest.cloneRange();
    before.setEndBefore(placeholder);
    text.add(drawnText(selection, before));
    const separator = SEPARATORS[placeholder.localName] ?? PARAGRAPH;
    for (const row of undrawnTexts.get(placeholder)?.() ?? []) text.add(row, separator);
    rest.setStartAfter(placeholder);
  }
  text.add(drawnText(selection, rest));
  selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
  return text.toString();
}

/** Only a selection knows how its text reads: where lines break, and what can't be selected. */
function drawnText(selection: Selection, range: Range): string {
  const { startContainer, startOffset, endContainer, endOffset } = range;
  selection.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
  return selection.toString();
}

/** Between two texts stands the wider of their separators, in place of the line breaks at their edges. */
class JoinedText {
  readonly #pieces: string[] = [];
  #separator = '';

  add(text: string, separator = ''): void {
    if (separator.length > this.#separator.length) this.#separator = separator;
    if (text.trim() === '' && this.#separator !== '') return;
    const last = this.#pieces.pop();
    if (last === undefined) this.#pieces.push(text);
    else if (this.#separator === '') this.#pieces.push(last, text);
    else this.#pieces.push(last.trimEnd(), this.#separator, text.replace(/^\n+/, ''));
    this.#separator = separator;
  }

  toString(): string {
    return this.#pieces.join('').replace(/^\n+/, '');
  }
}
