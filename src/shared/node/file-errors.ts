/** Tells the failures of the file system apart. */

/** The system's own name of a failure, such as "ENOENT". */
export function codeOf(error: unknown): unknown {
  return error instanceof Error && 'code' in error ? error.code : undefined;
}

/** For a `catch`: what is missing is null, every other failure stays one. */
export function tolerateMissing(error: unknown): null {
  if (codeOf(error) === 'ENOENT') return null;
  throw error;
}
