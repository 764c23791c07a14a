/** Takes over what the user's engine has kept so far, once for each profile. */

export async function migrateHistory(
  _shared: string,
  _target: string,
  _log?: (line: string) => void,
): Promise<void> {
  throw new Error('history-migration-not-built');
}
