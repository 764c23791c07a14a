/** Reads code, formulas, strong text, emphasis and links inside a line, and the box at its start. */

export type InlineMark =
  | { readonly kind: 'code' | 'formula' | 'strong' | 'em' | 'box' | 'ticked' }
  | { readonly kind: 'link'; readonly href: string };

export interface InlineRun {
  readonly text: string;
  /** The first is the outermost. */
  readonly marks: readonly InlineMark[];
}

interface Match {
  readonly end: number;
  readonly runs: (marks: readonly InlineMark[]) => readonly InlineRun[];
}

const OPENING = /[`$*_[]/g;
/** Most dollar signs are money or names of variables: no blank stands inside, no letter around. */
const FORMULA = /(?<![\w$\\])\$(?![\s$])([^$`]*[^\s$`\\])\$(?![\w$])/y;
/** Other schemes never become an address, however they are written. */
const LINK_START = /\[([^[\]]+)\]\((?=https?:\/\/[^)\s])/y;
/** In front of a point that is done, or still to do. */
const BOX = /^\[[ xX]\](?=\s)/;
const ADDRESS_END = /[)\s]/g;

export function parseInline(text: string, marks: readonly InlineMark[] = []): readonly InlineRun[] {
  const runs: InlineRun[] = [];
  const matchLink = linkMatcher(text);
  let shown = 0;
  let at = nextOpening(text, 0);
  while (at !== -1) {
    const match = matchAt(text, at, matchLink);
    if (match) {
      if (at > shown) runs.push({ text: text.slice(shown, at), marks });
      // Spread arguments would overflow the stack: a line may hold any number of runs.
      for (const run of match.runs(marks)) runs.push(run);
      shown = match.end;
    }
    at = nextOpening(text, match?.end ?? at + 1);
  }
  if (shown < text.length) runs.push({ text: text.slice(shown), marks });
  return runs;
}

function matchAt(
  text: string,
  at: number,
  matchLink: (at: number) => Match | undefined,
): Match | undefined {
  switch (text[at]) {
    case '[':
      return at === 0 ? (matchBox(text) ?? matchLink(at)) : matchLink(at);
    case '$':
      return matchFormula(text, at);
    default:
      return matchPair(text, at);
  }
}

export function hasMarkers(text: string): boolean {
  return nextOpening(text, 0) !== -1;
}

function nextOpening(text: string, from: number): number {
  OPENING.lastIndex = from;
  return OPENING.exec(text)?.index ?? -1;
}

function matchPair(text: string, at: number): Match | undefined {
  const sign = text.startsWith('**', at) ? '**' : (text[at] ?? '');
  const from = at + sign.length;
  const to = text.indexOf(sign.charAt(0), from);
  if (to <= from || !text.startsWith(sign, to)) return undefined;
  const inner = text.slice(from, to);
  const end = to + sign.length;
  if (sign === '`') {
    return { end, runs: marks => [{ text: inner, marks: [...marks, { kind: 'code' }] }] };
  }
  // Inside a word these are the underscores of a name.
  if (sign === '_' && at > 0 && !/\s/.test(text.charAt(at - 1))) {
    return { end, runs: marks => [{ text: text.slice(at, end), marks }] };
  }
  const kind = sign === '**' ? 'strong' : 'em';
  return { end, runs: marks => parseInline(inner, [...marks, { kind }]) };
}

function matchFormula(text: string, at: number): Match | undefined {
  FORMULA.lastIndex = at;
  const source = FORMULA.exec(text)?.[1];
  if (source === undefined) return undefined;
  return {
    end: FORMULA.lastIndex,
    runs: marks => [{ text: source, marks: [...marks, { kind: 'formula' }] }],
  };
}

function matchBox(text: string): Match | undefined {
  const box = BOX.exec(text)?.[0];
  if (box === undefined) return undefined;
  const kind = box === '[ ]' ? 'box' : 'ticked';
  return { end: box.length, runs: marks => [{ text: box, marks: [...marks, { kind }] }] };
}

/** Remembers where an address was left open: all that begin before that place are open as well. */
function linkMatcher(text: string): (at: number) => Match | undefined {
  let openUntil = 0;
  return at => {
    LINK_START.lastIndex = at;
    const label = LINK_START.exec(text)?.[1];
    const from = LINK_START.lastIndex;
    if (label === undefined || from < openUntil) return undefined;
    ADDRESS_END.lastIndex = from;
    const to = ADDRESS_END.exec(text)?.index ?? text.length;
    if (text[to] !== ')') {
      openUntil = to;
      return undefined;
    }
    const href = text.slice(from, to);
    return {
      end: to + 1,
      runs: marks => [{ text: label, marks: [...marks, { kind: 'link', href }] }],
    };
  };
}
