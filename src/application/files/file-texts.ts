/** Texts of files in the editor and the viewer. */
import { fileExtension, lastSegment } from '../../domain/files/file-names.ts';
import { ownValue } from '../../shared/unknown-values.ts';

export type LineEnding = '\r\n' | '\n';

/** The first line tells for the whole file. */
export function lineEndingOf(text: string): LineEnding {
  const end = text.indexOf('\n');
  return end > 0 && text[end - 1] === '\r' ? '\r\n' : '\n';
}

export function withLineEnding(text: string, ending: LineEnding): string {
  return text.replace(/\r?\n/g, ending);
}

const LANGUAGE_EXTENSIONS = {
  typescript: 'ts tsx mts cts',
  javascript: 'js jsx mjs cjs',
  json: 'json jsonc json5',
  css: 'css',
  scss: 'scss',
  less: 'less',
  xml: 'html htm xml svg plist vue',
  markdown: 'md markdown mdx',
  python: 'py pyi',
  bash: 'sh bash zsh',
  powershell: 'ps1 psm1',
  yaml: 'yml yaml',
  ini: 'toml ini cfg conf env nsh',
  go: 'go',
  rust: 'rs',
  java: 'java',
  kotlin: 'kt kts',
  swift: 'swift',
  c: 'c h',
  cpp: 'cc cpp hpp',
  csharp: 'cs',
  php: 'php',
  ruby: 'rb',
  sql: 'sql',
  diff: 'diff patch',
  dockerfile: 'dockerfile',
  dos: 'bat cmd',
} as const;

export type HighlightLanguage = keyof typeof LANGUAGE_EXTENSIONS | 'makefile';

const EXTENSION_LANGUAGES: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(LANGUAGE_EXTENSIONS).flatMap(([language, extensions]) =>
    extensions.split(' ').map(extension => [extension, language]),
  ),
);

/** The language by which the highlighter colours the file; null for plain text. */
export function highlightLanguageFor(path: string): string | null {
  const name = lastSegment(path).toLowerCase();
  if (/^dockerfile(?:\.|$)/.test(name)) return 'dockerfile';
  if (name === 'makefile') return 'makefile';
  if (/^(?:\.gitignore|\.npmrc|\.editorconfig)$|^\.env/.test(name)) return 'ini';
  return ownValue(EXTENSION_LANGUAGES, fileExtension(name)) ?? null;
}
