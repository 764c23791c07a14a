/**
 * Installs an update with the rights of the superuser, who trusts nothing that the user's programs
 * could have changed: the checks here are made on a copy of its own.
 * `install-update.ts FILE SIZE SHA512 SIGNATURE`
 */
import { spawnSync } from 'node:child_process';
import { constants, createWriteStream, readdirSync, readFileSync } from 'node:fs';
import { mkdtemp, open, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { setTimeout as pause } from 'node:timers/promises';
import type { LinuxPackage } from '../../domain/updates/release-feed.ts';
import { UPDATE_KEY } from '../../shared/build-settings.ts';
import {
  assertContents,
  type SignedPackage,
  updateKind,
} from '../services/updates/signed-package.ts';
import { applicationFolder, version } from './application-build.ts';

const { O_RDONLY, O_NOFOLLOW, O_NONBLOCK } = constants;

/** How long the application may take to end. */
const PATIENCE_S = 60;

/** Another installation may be under way. */
const WAIT_FOR_LOCK = 'DPkg::Lock::Timeout=300';

const INSTALL: Readonly<Record<LinuxPackage, readonly string[]>> = {
  // What a new version needs in addition comes with it.
  deb: ['apt-get', 'install', '-y', '--no-install-recommends', '-o', WAIT_FOR_LOCK],
  rpm: ['rpm', '--upgrade'],
};

/** The launcher looks at it too. */
const LOCK = join(applicationFolder, 'package.json');

const [file = '', size, sha512 = '', signature = ''] = process.argv.slice(2);
const offered: SignedPackage = { name: basename(file), size: Number(size), sha512, signature };

const kind = updateKind(offered, { key: UPDATE_KEY, version, arch: process.arch });
const folder = await mkdtemp(join(tmpdir(), 'tarn-verdal-update-'));
try {
  const copy = join(folder, offered.name);
  await copyTo(copy);
  await assertContents(copy, offered);
  // Only now: nobody starts it again while a large package is copied.
  await applicationEnded();
  // Whoever starts the application meanwhile waits for the new one.
  const words = ['--timeout', `${PATIENCE_S}`, LOCK, ...INSTALL[kind], copy];
  const { status, error } = spawnSync('flock', words, {
    stdio: ['ignore', 'inherit', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  });
  if (error) throw error;
  process.exitCode = status ?? 1;
} finally {
  await rm(folder, { recursive: true, force: true });
}

/** A link could lead to what the user may not read, and what is no plain file has no end. */
async function copyTo(copy: string): Promise<void> {
  const source = await open(file, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  await pipeline(source.createReadStream({ end: offered.size }), createWriteStream(copy));
}

/** An application whose files are replaced while it runs would fail at whatever it loads next. */
async function applicationEnded(): Promise<void> {
  for (let second = 0; second < PATIENCE_S; second += 1) {
    if (!isRunning()) return;
    await pause(1000);
  }
  throw new Error('the application runs again, here or for another user: its next end will do');
}

function isRunning(): boolean {
  const main = join(applicationFolder, 'src/main/start.js');
  return readdirSync('/proc').some(
    process => /^\d+$/.test(process) && commandOf(process).includes(main),
  );
}

function commandOf(process: string): readonly string[] {
  try {
    return readFileSync(`/proc/${process}/cmdline`, 'utf8').split('\0');
  } catch {
    // It has just ended.
    return [];
  }
}
