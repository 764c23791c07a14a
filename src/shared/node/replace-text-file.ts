import { writeFileAtomic } from './atomic-write.ts';

/** For files that the user may share: with the permissions that any program's files would have. */
export function replaceTextFile(file: string, text: string): Promise<void> {
  return writeFileAtomic(file, text, { mode: 0o666 & ~process.umask(), anonymous: true });
}
