/** Empty places at the front of the list that are worth the work of cutting them off. */
const CUT_AFTER = 1024;

/** Remembers the end of a text that grows without end. */
export class TextTail {
  readonly #max: number;
  #chunks: string[] = [];
  /** The first that counts. */
  #head = 0;
  #size = 0;

  constructor(max: number) {
    this.#max = max;
  }

  append(text: string): void {
    if (text === '') return;
    this.#chunks.push(text);
    this.#size += text.length;
    for (;;) {
      const oldest = this.#chunks[this.#head] ?? '';
      if (this.#size - oldest.length < this.#max) break;
      this.#chunks[this.#head] = '';
      this.#size -= oldest.length;
      this.#head += 1;
    }
    if (this.#head <= CUT_AFTER || this.#head <= this.#chunks.length / 2) return;
    this.#chunks = this.#chunks.slice(this.#head);
    this.#head = 0;
  }

  get text(): string {
    // It never begins inside a character.
    const text = this.#chunks
      .slice(this.#head)
      .join('')
      .slice(-this.#max)
      .replace(/^[\udc00-\udfff]/, '');
    this.#chunks = text === '' ? [] : [text];
    this.#head = 0;
    this.#size = text.length;
    return text;
  }
}
