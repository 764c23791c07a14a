/** The message of whatever was thrown. Telling of a failure must not fail: what has no text has an empty one. */
export function messageOf(error: unknown): string {
  try {
    return String(error instanceof Error ? error.message : error);
  } catch {
    return '';
  }
}
