/** What a repository's own configuration says, and which of it can do no harm. */

export type RepositorySetting = readonly [name: string, value: string | null];

/** Names are given in lower case. */
const SAFE_KEYS: readonly RegExp[] = [
  /^core\.(?:repositoryformatversion|filemode|bare|logallrefupdates|symlinks|ignorecase|precomposeunicode|autocrlf|eol|safecrlf|longpaths|quotepath|checkstat|trustctime)$/,
  /^extensions\.worktreeconfig$/,
  /^remote\.[^\0]+\.(?:url|pushurl|fetch|push|tagopt|prune|mirror|skipdefaultupdate|skipfetchall)$/s,
  /^branch\.[^\0]+\.(?!mergeoptions$)[a-z][a-z0-9-]*$/s,
  /^user\.(?:name|email)$/,
  /^(?:pull\.(?:rebase|ff)|push\.(?:default|autosetupremote|followtags)|fetch\.prune|init\.defaultbranch)$/,
  /^(?:gui|lfs)\.[a-z0-9]+$/,
];

/** Without these git would read the repository wrongly, write too many files, or lock others out. */
const LAYOUT_KEYS =
  /^(?:extensions\.(?!partialclone$).+|core\.(?:(?:excludes|attributes)file|sharedrepository|sparsecheckout(?:cone)?)|index\.sparse)$/;
/** Where the files are is told to git with every command. */
const TOLD_OTHERWISE: readonly string[] = ['core.bare', 'extensions.worktreeconfig'];

/** The first setting that could make git run a program or go somewhere else; null when all are known. */
export function unsafeConfigKey(names: readonly string[]): string | null {
  return names.find(name => !SAFE_KEYS.some(safe => safe.test(name.toLowerCase()))) ?? null;
}

/** Those by which git may read the repository, whoever wrote them. */
export function harmless(settings: readonly RepositorySetting[]): readonly RepositorySetting[] {
  return settings.filter(
    ([name]) =>
      !TOLD_OTHERWISE.includes(name.toLowerCase()) &&
      (LAYOUT_KEYS.test(name.toLowerCase()) || unsafeConfigKey([name]) === null),
  );
}

/** As `git config --list --null` prints them. */
export function parseSettings(listed: string): readonly RepositorySetting[] {
  return listed
    .split('\0')
    .slice(0, -1)
    .map(entry => {
      const end = entry.indexOf('\n');
      return end === -1 ? [entry, null] : [entry.slice(0, end), entry.slice(end + 1)];
    });
}

/** The text of a configuration file. */
export function configText(settings: readonly RepositorySetting[]): string {
  return settings.map(settingText).join('');
}

function settingText([name, value]: RepositorySetting): string {
  const [, section = '', part, key] = /^([^.]+)(?:\.(.*))?\.([^.]+)$/s.exec(name) ?? [];
  const heading = part === undefined ? section : `${section} ${quoted(part)}`;
  const text = value === null ? '' : ` = ${quoted(value).replaceAll('\n', '\\n')}`;
  return `[${heading}]\n\t${key}${text}\n`;
}

function quoted(text: string): string {
  return `"${text.replace(/["\\]/g, '\\$&')}"`;
}

export function valuesOf(
  settings: readonly RepositorySetting[],
  wanted: string,
): readonly string[] {
  return settings.filter(([name]) => name === wanted).map(([, value]) => value ?? '');
}

/** Of several values the last one counts. */
export function lastValue(
  settings: readonly RepositorySetting[],
  name: string,
): string | undefined {
  return valuesOf(settings, name).at(-1);
}
