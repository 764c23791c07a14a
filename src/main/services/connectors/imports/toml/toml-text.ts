/** The text of a TOML file and how far it is read. */
export class TomlText {
  readonly #text: string;
  #at = 0;

  constructor(source: string) {
    this.#text = source.replace(/\r\n?/g, '\n');
  }

  get isAtEnd(): boolean {
    return this.#at >= this.#text.length;
  }

  /** Empty at the end. */
  get next(): string {
    return this.#text.charAt(this.#at);
  }

  /** Goes past the given text when it stands here. */
  skip(text: string): boolean {
    if (!this.#text.startsWith(text, this.#at)) return false;
    this.#at += text.length;
    return true;
  }

  expect(text: string, fault: string): void {
    if (!this.skip(text)) this.fail(fault);
  }

  /** What a sticky pattern finds here; empty when it finds nothing. */
  take(pattern: RegExp): string {
    pattern.lastIndex = this.#at;
    const found = pattern.exec(this.#text)?.[0] ?? '';
    this.#at += found.length;
    return found;
  }

  skipSpaces(): void {
    this.take(/[ \t]*/y);
  }

  /** White space, comments and line breaks. */
  skipBlank(): void {
    while (this.take(/[ \t\n]+|#[^\n]*/y) !== '');
  }

  /** Names the line of the character that comes next. */
  fail(fault: string): never {
    const line = this.#text.slice(0, this.#at).split('\n').length;
    throw new Error(`TOML: ${fault} at line ${line}`);
  }
}
