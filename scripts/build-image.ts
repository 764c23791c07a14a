/**
 * `npm run build:image` makes the image from which Windows gets the virtual machine for agents, of
 * Debian's packages for the processor of this computer, and the manifest that names it:
 *
 *   npm run build:image -- --release 2 --sources /etc/apt/sources.list.d/debian.sources
 *
 * Both lie in `release/sandbox` then. The manifest belongs into the application's resources, the image
 * into the folder that the build value "imageFeed" names.
 */
import { chmodSync, copyFileSync, mkdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { parseArgs } from 'node:util';
import manifest from '../package.json' with { type: 'json' };
import documents from '../src/main/services/documents/system-packages.json' with { type: 'json' };
import { resolveHostOpencode } from '../src/main/services/opencode/engine-program.ts';
import { guestImageProgram } from '../src/main/services/sandbox/guest-paths.ts';
import { parseManifest } from '../src/main/services/sandbox/image/image-manifest.ts';
import { sha256File } from '../src/shared/node/digest.ts';
import { writeOwnFiles } from './image/own-files.ts';
import { root, run } from './package/programs.ts';

const SUITE = 'bookworm';
/** The application's own use, and what tasks can't do without. */
const PACKAGES = [
  ...['bubblewrap', 'socat', 'iproute2', 'util-linux', 'mount', 'ca-certificates'],
  ...[
    'curl',
    'git',
    'openssh-client',
    'procps',
    'file',
    'less',
    'ripgrep',
    'unzip',
    'xz-utils',
    'zip',
  ],
  ...['nodejs', 'npm', 'python3', 'python3-venv', 'build-essential'],
  ...['chromium', 'fonts-dejavu', 'fonts-liberation', 'fonts-noto-color-emoji'],
  ...documents.modules.map(each => each.package),
  ...documents.programs.map(each => each.package),
  ...documents.office,
];
const BROWSER_TOOLS = '@playwright/mcp@0.0.86';

const { values: given } = parseArgs({
  options: {
    release: { type: 'string', default: manifest.version },
    sources: { type: 'string', default: '/etc/apt/sources.list' },
  },
});
const output = join(root, 'release/sandbox');
const own = join(output, 'own');
const file = `tarn-verdal-rootfs-${given.release}.tar.gz`;
const image = join(output, file);

process.umask(0o022);
rmSync(output, { recursive: true, force: true });
mkdirSync(own, { recursive: true });
try {
  await writeOwnFiles(own, given.release);
  await copyPrograms();
  const browser = join(own, 'opt/tarn/browser');
  mkdirSync(browser);
  await run('npm', ['install', '--prefix', browser, '--ignore-scripts', BROWSER_TOOLS], browser);
  await run('mmdebstrap', [
    '--variant=minbase',
    `--include=${PACKAGES.join()}`,
    `--customize-hook=sync-in "${own}" /`,
    '--customize-hook=chroot "$1" chown -R root:root /opt/tarn /etc/wsl.conf',
    '--customize-hook=chroot "$1" useradd --uid 1000 --create-home --shell /bin/bash agent',
    SUITE,
    image,
    given.sources,
  ]);
} finally {
  rmSync(own, { recursive: true, force: true });
}
const rootfs = { file, size: statSync(image).size, sha256: await sha256File(image) };
const text = JSON.stringify({ version: given.release, rootfs }, null, 2);
if (!parseManifest(text)) throw new Error(`The application would not take this image: ${text}`);
writeFileSync(join(output, 'manifest.json'), `${text}\n`);
console.log(`Made ${image}`);

async function copyPrograms(): Promise<void> {
  const engine = await resolveHostOpencode({ packaged: false, resourcesPath: root, appRoot: root });
  if (!engine || engine.checksum === 'mismatch') {
    throw new Error('The agent engine is missing, or not the one that this version is made for');
  }
  const programs = { opencode: engine.path, node: join(root, 'node_modules/node/bin/node') };
  for (const [name, program] of Object.entries(programs)) {
    const target = join(own, guestImageProgram(name));
    mkdirSync(dirname(target), { recursive: true });
    copyFileSync(program, target);
    chmodSync(target, 0o755);
  }
}
