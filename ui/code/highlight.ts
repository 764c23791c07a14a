/** Code as markup that colours it. Whatever can't be coloured comes back as plain, escaped text. */
import type { HLJSApi } from 'highlight.js';
import { escapeMarkup } from '../../src/shared/plain-text.ts';

/** Longer texts would hold up the window. */
export const HIGHLIGHT_TEXT_MAX = 300_000;

export async function highlightCode(text: string, language: string | null): Promise<string> {
  if (language === null || text.length > HIGHLIGHT_TEXT_MAX) return escapeMarkup(text);
  return highlightWith(await loadHighlighter(), text, language);
}

/** Each line on its own: for a piece of a file, which may begin within a comment or a string. */
export async function highlightLines(
  lines: readonly string[],
  language: string | null,
): Promise<readonly string[]> {
  const length = lines.reduce((sum, line) => sum + line.length + 1, 0);
  if (language === null || length > HIGHLIGHT_TEXT_MAX) return lines.map(escapeMarkup);
  const highlighter = await loadHighlighter();
  return lines.map(line => highlightWith(highlighter, line, language));
}

/** The lines as one text: a comment that runs over several keeps its colour in each. */
export async function highlightTogether(
  lines: readonly string[],
  language: string | null,
): Promise<readonly string[]> {
  const open: string[] = [];
  return (await highlightCode(lines.join('\n'), language)).split('\n').map(line => {
    const reopened = open.join('');
    for (const [tag] of line.matchAll(/<[^>]+>/g)) {
      if (tag === '</span>') open.pop();
      else open.push(tag);
    }
    return reopened + line + '</span>'.repeat(open.length);
  });
}

async function loadHighlighter(): Promise<HLJSApi> {
  return (await import('./highlighter.ts')).highlighter;
}

function highlightWith(highlighter: HLJSApi, text: string, language: string): string {
  if (!highlighter.getLanguage(language)) return escapeMarkup(text);
  return highlighter.highlight(text, { language, ignoreIllegals: true }).value;
}
