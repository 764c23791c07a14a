/** The work folder lies deep in the application's data: its path tells the user nothing. */

/** A name may hold blanks, but a blank before a slash begins another path. */
const ROOT = String.raw`(?<=^|[\s"'(])(?:[A-Za-z]:)?(?=[\\/])(?:(?!\s[\\/])[^"':]){0,400}?`;
/** A line that is set in quotes a file, and stays as it is. */
const OWN_LINES = /^\S.*$/gm;

/** What a tool says, with paths in the chat's work folder beginning there. */
export function withShortPaths(text: string, chatId: string, folderName: string): string {
  if (!text.includes(chatId)) return text;
  const folder = new RegExp(
    String.raw`${ROOT}[\\/]work[\\/]${RegExp.escape(chatId)}(?:([\\/])|\b)`,
    'g',
  );
  return text.replace(OWN_LINES, line =>
    line.replace(folder, (_, slash) => (slash ? '' : folderName)),
  );
}
