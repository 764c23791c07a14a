/** The changes of a unified diff, without the names of its files. */

const HUNK_HEADER = /^@@ -\d+(?:,(\d+))? \+\d+(?:,(\d+))? @@/;

/** The whole text when it holds no hunk. */
export function diffHunks(diff: string): string {
  const kept: string[] = [];
  // Lines that the hunk still has to come with: a changed line may look like a header.
  let oldLines = 0;
  let newLines = 0;
  for (const line of diff.split(/\r?\n/)) {
    const header = HUNK_HEADER.exec(line);
    if (oldLines > 0 || newLines > 0) {
      if (!/^[+\\]/.test(line)) oldLines -= 1;
      if (!/^[-\\]/.test(line)) newLines -= 1;
    } else if (header) {
      oldLines = Number(header[1] ?? 1);
      newLines = Number(header[2] ?? 1);
    } else if (!line.startsWith('\\') || kept.length === 0) continue;
    kept.push(line);
  }
  return kept.length > 0 ? kept.join('\n') : diff;
}
