/** The blocks that a Markdown text is made of. */

export type MarkdownBlock =
  | { readonly kind: 'code'; readonly lang: string; readonly code: string }
  | { readonly kind: 'formula'; readonly source: string }
  | { readonly kind: 'h'; readonly level: 1 | 2 | 3 | 4; readonly text: string }
  | { readonly kind: 'hr' }
  | TableBlock
  | ListBlock
  | { readonly kind: 'quote'; readonly text: string }
  | { readonly kind: 'p'; readonly text: string };

export interface TableBlock {
  readonly kind: 'table';
  readonly head: readonly string[];
  /** A row may have more or fewer cells than the head. */
  readonly rows: readonly (readonly string[])[];
}

export type ListBlock = BulletList | NumberedList;

interface BulletList {
  readonly kind: 'ul';
  readonly items: readonly string[];
  /** How far each item is set in; only where one is. */
  readonly depths?: readonly number[];
}

interface NumberedList extends Omit<BulletList, 'kind'> {
  readonly kind: 'ol';
  /** Only where the list goes on with the numbers of the one before it. */
  readonly start?: number;
}
