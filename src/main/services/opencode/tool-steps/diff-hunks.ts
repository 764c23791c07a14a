/** Differences as the steps show them: hunks alone, without the names of files. */

/** Longer texts are shown without their lines. */
const CREATED_DIFF_LIMIT = 200_000;

const HUNK_HEADER = /^@@ -\d+(?:,(\d+))? \+\d+(?:,(\d+))? @@/;

/** The hunks of a unified diff; the whole text when it holds none. */
export function diffHunks(diff: string): string {
  const kept: string[] = [];
  // What the hunk still has to bring: until then a changed line may look like the name of a file.
  let oldLines = 0;
  let newLines = 0;
  for (const line of diff.split(/\r?\n/)) {
    if (oldLines > 0 || newLines > 0) {
      if (!/^[+\\]/.test(line)) oldLines -= 1;
      if (!/^[-\\]/.test(line)) newLines -= 1;
      kept.push(line);
      continue;
    }
    const header = HUNK_HEADER.exec(line);
    if (header) {
      oldLines = Number(header[1] ?? 1);
      newLines = Number(header[2] ?? 1);
    }
    if (header || (line.startsWith('\\') && kept.length > 0)) kept.push(line);
  }
  return kept.length > 0 ? kept.join('\n') : diff;
}

/** The text of a new file as one hunk; nothing for an empty or a very long one. */
export function createdDiff(content: string): string | undefined {
  if (content === '' || content.length > CREATED_DIFF_LIMIT) return undefined;
  const lines = content.replace(/\r?\n$/, '').split('\n');
  return [`@@ -0,0 +1,${lines.length} @@`, ...lines.map(line => `+${line}`)].join('\n');
}
