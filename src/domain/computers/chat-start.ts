/** Whether the application of another computer can start a chat in one step. */
const VERSION = /^v?(\d+)\.(\d+)\.(\d+)([-+].*)?$/;
/** What a build between two releases carries behind the number of the earlier one. */
const DEVELOPMENT = /^(?:-dev(?:\+.*)?|-\d+-g[0-9a-f]+(?:-dirty)?|-dirty)$/;
const FIRST_PATCH = 75;

/** A version that tells nothing is given the benefit of the doubt. */
export function hostSupportsChatStart(version: string): boolean {
  const [, major, minor, patch, suffix = ''] = VERSION.exec(version) ?? [];
  if (major === undefined || DEVELOPMENT.test(suffix)) return true;
  if (Number(major) > 0 || Number(minor) > 1) return true;
  return Number(minor) === 1 && Number(patch) >= FIRST_PATCH;
}
