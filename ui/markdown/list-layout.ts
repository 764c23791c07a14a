/** Lists stay flat, but look as they were written: they go on counting, and are set in under one another. */
import type { ListBlock, MarkdownBlock } from './block-shapes.ts';

const TAB_WIDTH = 4;

/** Follows the blocks of a text from its beginning. */
export class ListLayout {
  /** Of the latest numbered list at each depth. */
  #lastNumbers: readonly number[] = [];
  readonly #indents: number[] = [];

  place(list: ListBlock, lines: readonly string[]): ListBlock {
    const depths = lines.map(line => this.#depthOf(line));
    const placed = depths.some(depth => depth > 0) ? { ...list, depths } : list;
    if (placed.kind === 'ul') return placed;
    const outer = Array.from(
      { length: depths[0] ?? 0 },
      (_, depth) => this.#lastNumbers[depth] ?? 0,
    );
    const next = (this.#lastNumbers[outer.length] ?? 0) + 1;
    const start = Number.parseInt(lines[0] ?? '', 10) === next ? next : 1;
    this.#lastNumbers = [...outer, start + list.items.length - 1];
    return start === 1 ? placed : { ...placed, start };
  }

  pass({ kind }: MarkdownBlock): void {
    this.#indents.length = 0;
    if (kind === 'h' || kind === 'hr') this.#lastNumbers = [];
  }

  /** One blank more or less is an accident, not a level. */
  #depthOf(line: string): number {
    const indent = indentOf(line);
    while ((this.#indents.at(-1) ?? 0) > indent) this.#indents.pop();
    const outer = this.#indents.at(-1);
    if (outer === undefined || indent >= outer + 2) this.#indents.push(indent);
    return this.#indents.length - 1;
  }
}

function indentOf(line: string): number {
  const white = line.slice(0, line.length - line.trimStart().length);
  return white.replaceAll('\t', ' '.repeat(TAB_WIDTH)).length;
}
