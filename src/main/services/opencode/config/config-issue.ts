/** Why the engine must not get the configuration; null when it may. */
export function configIssue(_config: unknown): string | null {
  throw new Error('engine-config-check-not-built');
}
