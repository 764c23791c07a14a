/**
 * The note that tells the agent of a message's files. It is also the only record of them in the
 * engine's history, so it is read back from there: its form must stay as it is.
 */
export const ATTACHMENTS_NOTE =
  'The user attached these files; read them with your tools at these paths:';

const NOT_AVAILABLE = ': could not be made available';
const LINE_BREAKS = /[\r\n\u2028\u2029]+/g;
const PLACED = /^- (.+) \((\d+) bytes\): (.+)$/s;

export interface NotedAttachment {
  readonly name: string;
  readonly size: number;
  /** Where the agent reads the file; null when it could not be given to the agent. */
  readonly where: string | null;
}

/** A place that would break the line can't be told, and what follows would pass for another file. */
export function attachmentNoteLine(name: string, size: number, where: string | null): string {
  const label = name.replace(LINE_BREAKS, ' ');
  return where === null || where.search(LINE_BREAKS) !== -1
    ? `- ${label}${NOT_AVAILABLE} to you; tell the user`
    : `- ${label} (${size} bytes): ${where}`;
}

/** Null for a text that is no such note. */
export function parseAttachmentsNote(text: string): readonly NotedAttachment[] | null {
  if (!text.startsWith(ATTACHMENTS_NOTE)) return null;
  const lines = text.slice(ATTACHMENTS_NOTE.length).split(/\r?\n/);
  return lines.map(attachmentOf).filter(attachment => attachment !== null);
}

function attachmentOf(line: string): NotedAttachment | null {
  const [, placed, size, where] = PLACED.exec(line) ?? [];
  if (placed && where) return { name: placed, size: Number(size), where };
  const end = line.lastIndexOf(NOT_AVAILABLE);
  return line.startsWith('- ') && end > 2
    ? { name: line.slice(2, end), size: 0, where: null }
    : null;
}
