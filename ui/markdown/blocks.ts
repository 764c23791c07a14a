/** Reads the blocks of a Markdown text. Every text is valid: what fits no other shape is a paragraph. */
import type { MarkdownBlock } from './block-shapes.ts';
import { ListLayout } from './list-layout.ts';

type Kind = MarkdownBlock['kind'] | 'blank';

interface BlockAt {
  readonly block: MarkdownBlock;
  readonly next: number;
}

/** Most lines begin with none of these and need no closer look. */
const BLOCK_MARKS = '`$#-*>0123456789';
const FENCE = '```';
const FENCE_LANGUAGE = /^```\s*([A-Za-z0-9_]*)/;
const FORMULA = '$$';
/** What is longer is no formula. Nothing has to be searched to its end for closing signs. */
const FORMULA_LINES_MAX = 100;
const HEADING = /^(#{1,4})\s+/;
const RULE = /^(?:-{3,}|\*{3,})$/;
const TABLE_DELIMITER = /^\s*(?:\|\s*)?:?--/;
const BULLET = /^\s*[-*]\s+/;
const NUMBER = /^\s*\d+[.)]\s+/;

export function parseMarkdown(source: string): readonly MarkdownBlock[] {
  const lines = source.replaceAll('\r\n', '\n').split('\n');
  const blocks: MarkdownBlock[] = [];
  const layout = new ListLayout();
  for (let at = 0; at < lines.length; ) {
    const kind = kindOf(lines, at);
    if (kind === 'blank') {
      at += 1;
      continue;
    }
    const { block, next } = readBlock(kind, lines, at);
    if (block.kind === 'ul' || block.kind === 'ol') {
      blocks.push(layout.place(block, lines.slice(at, next)));
    } else {
      layout.pass(block);
      blocks.push(block);
    }
    at = next;
  }
  return blocks;
}

/** The order matters: a line belongs to the first kind that it fits. */
function kindOf(lines: readonly string[], at: number): Kind {
  const line = lines[at] ?? '';
  const trimmed = line.trim();
  if (trimmed === '') return 'blank';
  if (!BLOCK_MARKS.includes(trimmed.charAt(0)) && !line.includes('|')) return 'p';
  if (line.startsWith(FENCE)) return 'code';
  if (line.startsWith(FORMULA) && formulaEnd(lines, at) < lines.length) return 'formula';
  if (HEADING.test(line)) return 'h';
  if (RULE.test(trimmed)) return 'hr';
  if (line.includes('|') && TABLE_DELIMITER.test(lines[at + 1] ?? '')) return 'table';
  if (BULLET.test(line)) return 'ul';
  if (NUMBER.test(line)) return 'ol';
  return line.startsWith('>') ? 'quote' : 'p';
}

function readBlock(kind: MarkdownBlock['kind'], lines: readonly string[], at: number): BlockAt {
  const line = lines[at] ?? '';
  switch (kind) {
    case 'code': {
      const end = endOf(lines, at + 1, next => !next.startsWith(FENCE));
      const code = lines.slice(at + 1, end).join('\n');
      const lang = FENCE_LANGUAGE.exec(line)?.[1] ?? '';
      const isFormula = lang === 'math' && end < lines.length;
      return {
        block: isFormula ? { kind: 'formula', source: code } : { kind, lang, code },
        next: end + 1,
      };
    }
    case 'formula': {
      const next = formulaEnd(lines, at) + 1;
      const text = lines.slice(at, next).join('\n').trim();
      return { block: { kind, source: text.slice(2, -2).trim() }, next };
    }
    case 'h': {
      const [prefix = '', marks = ''] = HEADING.exec(line) ?? [];
      const level = marks.length as 1 | 2 | 3 | 4;
      return { block: { kind, level, text: line.slice(prefix.length) }, next: at + 1 };
    }
    case 'hr':
      return { block: { kind }, next: at + 1 };
    case 'table': {
      const next = endOf(lines, at + 2, row => row.includes('|'));
      const rows = lines.slice(at + 2, next).map(cellsOf);
      return { block: { kind, head: cellsOf(line), rows }, next };
    }
    case 'ul':
    case 'ol': {
      const prefix = kind === 'ul' ? BULLET : NUMBER;
      const next = endOf(lines, at, item => prefix.test(item));
      return { block: { kind, items: withoutPrefix(lines.slice(at, next), prefix) }, next };
    }
    case 'quote': {
      const next = endOf(lines, at, quoted => quoted.startsWith('>'));
      return {
        block: { kind, text: withoutPrefix(lines.slice(at, next), /^>\s?/).join('\n') },
        next,
      };
    }
    case 'p': {
      const next = endOf(lines, at + 1, (_, index) => kindOf(lines, index) === 'p');
      return { block: { kind, text: lines.slice(at, next).join('\n') }, next };
    }
  }
}

/** The line with the closing signs; behind all lines when there is none. */
function formulaEnd(lines: readonly string[], at: number): number {
  const first = lines[at]?.trim() ?? '';
  if (first.length > 4 && first.endsWith(FORMULA)) return at;
  // More text behind the signs is none of a formula that begins here.
  if (first.indexOf(FORMULA, 2) !== -1) return lines.length;
  const end = endOf(
    lines,
    at + 1,
    (line, index) => index < at + FORMULA_LINES_MAX && !line.trimEnd().endsWith(FORMULA),
  );
  return lines[end]?.trimEnd().endsWith(FORMULA) ? end : lines.length;
}

function endOf(
  lines: readonly string[],
  from: number,
  belongs: (line: string, index: number) => boolean,
): number {
  let end = from;
  for (let line = lines[end]; line !== undefined && belongs(line, end); line = lines[end]) end += 1;
  return end;
}

function withoutPrefix(lines: readonly string[], prefix: RegExp): readonly string[] {
  return lines.map(line => line.replace(prefix, ''));
}

function cellsOf(line: string): readonly string[] {
  return line
    .trim()
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split('|')
    .map(cell => cell.trim());
}
