/** A Markdown text as the blocks to draw and the plain text to copy from. */
import { equal } from '../../src/shared/unknown-values.ts';
import type { MarkdownBlock } from './block-shapes.ts';
import { parseMarkdown } from './blocks.ts';
import { blockText } from './visible-text.ts';

const BETWEEN_SECTIONS = '\n\n';

/** What only copying and blocks near the screen need is found out when it is asked for. */
export class Section {
  readonly block: MarkdownBlock;
  readonly #document: boolean;
  readonly #before: Section | undefined;
  #text: string | undefined;
  #start: number | undefined;

  constructor(block: MarkdownBlock, document: boolean, before: Section | undefined) {
    this.block = block;
    this.#document = document;
    this.#before = before;
  }

  get isFirst(): boolean {
    return this.#before === undefined;
  }

  get text(): string {
    this.#text ??= blockText(this.block, this.#document);
    return this.#text;
  }

  /** Where the section's text begins in the whole. */
  get start(): number {
    return this.#start ?? this.place();
  }

  /** Sections in front that have no place yet get theirs first. */
  place(): number {
    const unplaced: Section[] = [];
    let before: Section | undefined = this;
    while (before && before.#start === undefined) {
      unplaced.push(before);
      before = before.#before;
    }
    let next = before ? before.end + BETWEEN_SECTIONS.length : 0;
    for (const section of unplaced.reverse()) {
      section.#start = next;
      next = section.end + BETWEEN_SECTIONS.length;
    }
    return this.#start ?? 0;
  }

  get end(): number {
    return this.start + this.text.length;
  }
}

/** Sections that are as before stay the same objects, so that an answer in the making is drawn at its end only. */
export function readSections(
  source: string,
  document: boolean,
  previous: readonly Section[] = [],
): readonly Section[] {
  const sections: Section[] = [];
  for (const [index, block] of parseMarkdown(source).entries()) {
    const before = sections[index - 1];
    const known = before === previous[index - 1] ? previous[index] : undefined;
    sections.push(
      known && equal(known.block, block) ? known : new Section(block, document, before),
    );
  }
  return sections;
}

export function textOf(sections: readonly Section[]): string {
  return sections.map(section => section.text).join(BETWEEN_SECTIONS);
}

/** An answer as it reads, for copying where it isn't drawn. */
export function markdownText(source: string): string {
  return textOf(readSections(source, false));
}
