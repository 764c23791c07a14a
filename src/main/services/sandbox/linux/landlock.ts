/** A second fence around the files, which the kernel keeps apart from the mounts. */

const LANDLOCK_READ_FILE = 'execute,read-file';
const LANDLOCK_READ = `${LANDLOCK_READ_FILE},read-dir`;
const LANDLOCK_WRITE = `${LANDLOCK_READ},write-file,truncate,refer,make-dir,make-reg,make-sym,make-fifo,make-sock,remove-dir,remove-file`;
const LANDLOCK_WRITE_FILE = `${LANDLOCK_READ_FILE},write-file,truncate`;

export interface VisiblePath {
  readonly path: string;
  /** Whoever names a right to folders for a file is refused. */
  readonly file?: boolean;
}

/** Run before the program. Whatever no list names can't be reached at all. */
export function landlockArgs(
  readOnly: readonly VisiblePath[],
  readWrite: readonly VisiblePath[],
): readonly string[] {
  const rule = (rights: string, path: string) => [
    '--landlock-rule',
    `path-beneath:${rights}:${path}`,
  ];
  return [
    'setpriv',
    '--landlock-access',
    'fs',
    ...readOnly.flatMap(({ path, file }) => rule(file ? LANDLOCK_READ_FILE : LANDLOCK_READ, path)),
    ...readWrite.flatMap(({ path, file }) =>
      rule(file ? LANDLOCK_WRITE_FILE : LANDLOCK_WRITE, path),
    ),
    '--',
  ];
}
