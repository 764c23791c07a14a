/** The two commands by which agents reach the kit, at a place that stays when the kit changes. */
import { mkdir } from 'node:fs/promises';
import { join, win32 } from 'node:path';
import { writeFileAtomic } from '../../../shared/node/atomic-write.ts';
import { shellQuoted } from '../../../shared/plain-text.ts';
import type { DocumentKit } from './document-kit.ts';
import { TOOLKIT_PACKAGE } from './toolkit-source.ts';

/** Python's switches for each; only an agent's own code may import from the folder it works in. */
const SHIMS = [
  { name: 'tarn-docs', module: ` -m ${TOOLKIT_PACKAGE}.cli`, isOurs: true },
  { name: 'tarn-python', module: '', isOurs: false },
] as const;

type Shim = (typeof SHIMS)[number];

export async function writeShims(kit: DocumentKit, platform: NodeJS.Platform): Promise<void> {
  await mkdir(kit.binDir, { recursive: true });
  const isWindows = platform === 'win32';
  for (const shim of SHIMS) {
    const file = join(kit.binDir, isWindows ? `${shim.name}.cmd` : shim.name);
    const script = isWindows ? windowsShim(kit, shim) : posixShim(kit, shim);
    await writeFileAtomic(file, script, { mode: 0o755 });
  }
}

function posixShim({ python, soffice }: DocumentKit, { module, isOurs }: Shim): string {
  return [
    '#!/bin/sh',
    'export PYTHONUTF8=1',
    ...(isOurs ? ['export PYTHONSAFEPATH=1'] : []),
    ...(soffice === null
      ? []
      : [`[ -n "$TARN_SOFFICE" ] || export TARN_SOFFICE=${shellQuoted(soffice)}`]),
    `exec ${shellQuoted(python)}${module} "$@"`,
    '',
  ].join('\n');
}

function windowsShim({ python, soffice, binDir }: DocumentKit, { module, isOurs }: Shim): string {
  const isPlain = soffice !== null && /^[\x20-\x7e]*$/.test(soffice);
  return [
    '@echo off',
    // What is set here would else stay in the session of whoever calls.
    'setlocal',
    'set "PYTHONUTF8=1"',
    ...(isOurs ? ['set "PYTHONSAFEPATH=1"'] : []),
    ...(isPlain ? [`if not defined TARN_SOFFICE set "TARN_SOFFICE=${batchText(soffice)}"`] : []),
    `"%~dp0${batchText(win32.relative(binDir, python))}"${module} %*`,
    '',
  ].join('\r\n');
}

function batchText(text: string): string {
  return text.replaceAll('%', '%%');
}
