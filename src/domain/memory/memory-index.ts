/** What an agent is told of its notes without opening them. */
import { cutText } from '../../shared/plain-text.ts';
import { continuationOf, frontmatterValue, oneLine, plainLines } from '../skills/frontmatter.ts';

const MEMORY_INDEX_MAX = 4000;
const MEMORY_INDEX_NOTE_RESERVE = 180;
const MEMORY_SUMMARY_MAX = 120;

export interface IndexedTopic {
  readonly name: string;
  readonly summary: string;
}

/** The description at the top of a note, else its first words. Takes the beginning of the file. */
export function memorySummary(prefix: string): string {
  const lines = plainLines(prefix).split('\n');
  const hasFrontmatter = lines[0]?.trim() === '---';
  const closing = lines.findIndex((line, at) => at > 0 && line.trim() === '---');
  const end = hasFrontmatter && closing === -1 ? lines.length : closing;
  const head = hasFrontmatter ? lines.slice(1, end) : [];
  const described = head.flatMap((line, at) =>
    line.startsWith('description:')
      ? oneLine(
          frontmatterValue(line.slice('description:'.length).trim(), continuationOf(head, at)),
        )
      : [],
  );
  const words = lines
    .slice(hasFrontmatter ? end + 1 : 0)
    .map(line => oneLine(line.trim().replace(/^#{1,6}\s+/, '')))
    .find(line => line !== '' && !line.startsWith('```'));
  return cutText(described.find(text => text !== '') ?? words ?? '', MEMORY_SUMMARY_MAX);
}

/** `partial`: there are more topics than these. */
export function memoryIndex(topics: readonly IndexedTopic[], partial: boolean): string {
  const lines = [
    '# Memory index',
    '',
    'The files below contain details. Open only those useful for the current task.',
  ];
  let isPartial = partial;
  for (const { name, summary } of topics.toSorted((a, b) => a.name.localeCompare(b.name))) {
    const entry = summary === '' ? `- ${name}` : `- ${name} — ${summary}`;
    const length = lines.join('\n').length + entry.length + MEMORY_INDEX_NOTE_RESERVE;
    if (length > MEMORY_INDEX_MAX) isPartial = true;
    else lines.push(entry);
  }
  if (topics.length === 0) {
    lines.push(
      '',
      'No entries yet. Create a topic .md file when you learn something worth keeping.',
    );
  }
  if (isPartial) {
    lines.push(
      '',
      'The index is partial. Use the file tools to find the remaining .md files if needed.',
    );
  }
  return `${lines.join('\n')}\n`;
}
