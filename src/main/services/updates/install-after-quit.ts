/** Replaces this application by a newer one as soon as its own process has ended. */
import { spawn } from 'node:child_process';
import { closeSync, openSync } from 'node:fs';
import type { SignedPackage } from './signed-package.ts';

/** Its input ends with us, however we end. */
const SCRIPT = `
while read -r _; do :; done
pkexec "$1" "$2" "$3" "$4" "$5" && rm -f "$2"
shift 5
[ $# = 0 ] || exec "$@" </dev/null >/dev/null 2>&1
`;

export interface Installation {
  /** The program that installs with the rights of the superuser. */
  readonly installer: string;
  readonly file: string;
  readonly offered: SignedPackage;
  /** Tells how it went. */
  readonly logFile: string;
  /** What runs afterwards, whether it went well or not. */
  readonly afterwards: readonly string[];
}

export function installAfterQuit({
  installer,
  file,
  offered,
  logFile,
  afterwards,
}: Installation): void {
  const { size, sha512, signature } = offered;
  const words = [installer, file, String(size), sha512, signature, ...afterwards];
  const output = openSync(logFile, 'w', 0o600);
  const child = spawn('/bin/sh', ['-c', SCRIPT, 'sh', ...words], {
    cwd: '/',
    detached: true,
    stdio: ['pipe', output, output],
  });
  closeSync(output);
  child.on('error', () => {});
  child.unref();
}
