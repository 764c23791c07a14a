/** What a reader sees of a Markdown text, without its markers: the text that a copied selection is cut from. */
import type { MarkdownBlock } from './block-shapes.ts';
import { hasMarkers, parseInline } from './inline.ts';

/** A document's line breaks are its author's line width; an answer's are meant. */
export function visibleText(source: string, document = false): string {
  return linesOf(source, document).map(visibleLine).join('\n');
}

export function linesOf(source: string, document: boolean): readonly string[] {
  return document ? [joinedLines(source)] : source.split('\n');
}

/** Every line break becomes one blank, together with the white space around it. */
export function joinedLines(text: string): string {
  const lines = text.split('\n');
  const last = lines.length - 1;
  return lines
    .map((line, index) => {
      if (index === 0) return last === 0 ? line : line.trimEnd();
      return index === last ? line.trimStart() : line.trim();
    })
    .filter((line, index) => line !== '' || index === 0 || index === last)
    .join(' ');
}

export function blockText(block: MarkdownBlock, document = false): string {
  switch (block.kind) {
    case 'code':
      return block.code;
    case 'formula':
      return block.source;
    case 'hr':
      return '';
    case 'ul':
    case 'ol':
      return block.items.map(item => visibleText(item)).join('\n');
    case 'table':
      return [block.head, ...block.rows]
        .map(row => row.map(cell => visibleText(cell)).join('\t'))
        .join('\n');
    case 'p':
      return visibleText(block.text, document);
    case 'h':
    case 'quote':
      return visibleText(block.text);
  }
}

/** Where each text begins when they stand one after another. */
export function startsOf(
  texts: readonly string[],
  from: number,
  between: number,
): readonly number[] {
  let next = from;
  return texts.map(text => {
    const start = next;
    next += text.length + between;
    return start;
  });
}

function visibleLine(line: string): string {
  if (!hasMarkers(line)) return line;
  return parseInline(line)
    .map(run => run.text)
    .join('');
}
