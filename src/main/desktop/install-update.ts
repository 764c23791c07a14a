/**
 * Installs an update with the rights of the superuser, who trusts nothing that the user's programs
 * could have changed: the checks here are made on a copy of its own.
 * `install-update.ts FILE SIZE SHA512 SIGNATURE`
 */
import { spawnSync } from 'node:child_process';
import { copyFile, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { type LinuxPackage, parseInstallerName } from '../../domain/updates/release-feed.ts';
import { isNewerRelease } from '../../domain/updates/release-version.ts';
import { UPDATE_KEY } from '../../shared/build-settings.ts';
import {
  assertContents,
  assertSigned,
  assertSize,
  type SignedPackage,
} from '../services/updates/signed-package.ts';
import { version } from './application-build.ts';

/** Another installation may be under way. */
const WAIT_FOR_LOCK = 'DPkg::Lock::Timeout=300';

const INSTALL: Readonly<Record<LinuxPackage, readonly string[]>> = {
  // What a new version needs in addition comes with it.
  deb: ['apt-get', 'install', '-y', '--no-install-recommends', '-o', WAIT_FOR_LOCK],
  rpm: ['rpm', '--upgrade'],
};

const [file = '', size, sha512 = '', signature = ''] = process.argv.slice(2);
const offered: SignedPackage = { name: basename(file), size: Number(size), sha512, signature };

assertSigned(offered, UPDATE_KEY);
const installer = parseInstallerName(offered.name);
const fits = installer?.os === 'linux' && installer.arch === process.arch;
if (!fits || !isNewerRelease(installer.version, version)) {
  throw new Error(`${offered.name} is no update of version ${version} on this computer`);
}
const folder = await mkdtemp(join(tmpdir(), 'tarn-verdal-update-'));
try {
  // What is no plain file has no end.
  await assertSize(file, offered);
  const copy = join(folder, offered.name);
  await copyFile(file, copy);
  await assertContents(copy, offered);
  const [program = '', ...words] = INSTALL[installer.ext === 'rpm' ? 'rpm' : 'deb'];
  const { status, error } = spawnSync(program, [...words, copy], {
    stdio: ['ignore', 'inherit', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  });
  if (error) throw error;
  process.exitCode = status ?? 1;
} finally {
  await rm(folder, { recursive: true, force: true });
}
