/** How the engine says that a step was stopped before its end. */
const ABORTED_NOTE =
  /^(?:tool execution aborted|user aborted the command|the operation was aborted)[.!]?$/i;

export function tellsOfAbort(error: string): boolean {
  return ABORTED_NOTE.test(error.trim());
}
