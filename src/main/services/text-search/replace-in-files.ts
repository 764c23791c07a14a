import type { ReplaceResult } from '../../../domain/search/text-matches.ts';
import type { TextQuery } from '../../../domain/search/text-query.ts';
import { readTextInside, writeText } from '../files/workspace-files.ts';
import { replaceInText, textPattern } from './text-matches.ts';

/** Each file is changed whole or not at all; those that fail are named, and the others go on. */
export async function replaceInFiles(
  files: readonly string[],
  query: TextQuery,
  replacement: string,
  roots: readonly string[],
): Promise<ReplaceResult> {
  textPattern(query);
  const failed: string[] = [];
  let changed = 0;
  let replacements = 0;
  for (const file of new Set(files)) {
    try {
      const before = await wholeText(file, roots);
      const { text, count } = replaceInText(before, query, replacement);
      if (text === before) continue;
      // A pattern can take long, and the agent may have written meanwhile.
      if ((await wholeText(file, roots)) !== before) throw new Error('the file has changed');
      await writeText(file, text, roots);
      changed += 1;
      replacements += count;
    } catch {
      failed.push(file);
    }
  }
  return { files: changed, replacements, failed };
}

async function wholeText(file: string, roots: readonly string[]): Promise<string> {
  const content = await readTextInside(file, roots);
  if (content?.kind !== 'text' || content.truncated)
    throw new Error('not a text that can be edited');
  return content.text;
}
