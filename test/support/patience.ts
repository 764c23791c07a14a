/**
 * How long a test waits for whatever has to happen, before it calls that hung. With five programs for
 * each processor, the application has needed more than half a minute for its first page.
 */
export const PATIENCE_MS = 90_000;
