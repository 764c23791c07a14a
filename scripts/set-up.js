/**
 * Brings a machine to where the project's commands work: the packages of the lock file, then the
 * system programs that are missing. Plain JavaScript for Node.js 18 and later, because it runs
 * before the project's own Node.js is there.
 */
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Answers whether packages were installed. What it can't do ends the process, with the reason. */
export function setUp({ forTests }) {
  try {
    const installed = installPackages();
    installPrograms(forTests);
    return installed;
  } catch (error) {
    console.error(`\n${error.message}\n`);
    process.exit(1);
  }
}

/** Compares contents, since a checkout gives every file a new time. */
function installPackages() {
  const stamp = join(root, 'node_modules', '.set-up');
  if (textOf(stamp) === wantedPackages()) return false;
  console.log('Installing packages…');
  // An older npm would write the lock file anew in its own way: set-up changes no file of ours.
  const install = ['install', '--include=dev', '--no-save'];
  const options = { cwd: root, stdio: 'inherit' };
  // The npm that runs this script, or the one on the PATH when somebody starts it by hand.
  const npm = process.env.npm_execpath;
  const { status } = npm
    ? spawnSync(process.execPath, [npm, ...install], options)
    : spawnSync(`npm ${install.join(' ')}`, { ...options, shell: true });
  if (status !== 0) {
    throw new Error(
      'npm could not install the packages; the lines above say why. Is the network there?',
    );
  }
  writeFileSync(stamp, wantedPackages());
  return true;
}

function wantedPackages() {
  const hash = createHash('sha256');
  for (const name of ['package.json', 'package-lock.json']) hash.update(textOf(join(root, name)));
  return hash.digest('hex');
}

function installPrograms(forTests) {
  const missing = neededPrograms(forTests).filter(({ places }) => !places.some(isInstalled));
  if (missing.length === 0) return;
  const packages = missing.map(program => program.package);
  const install = `apt-get install -y --no-install-recommends ${packages.join(' ')}`;
  if (!isInstalled('apt-get')) {
    throw new Error(`Please install with your system's package manager: ${packages.join(', ')}`);
  }
  if (process.getuid?.() !== 0) {
    throw new Error(`Some programs are missing. Install them with:\n\n  sudo ${install}`);
  }
  console.log(`Installing ${packages.join(', ')}…`);
  // A new machine has no package lists yet, and an old list names files that are gone. A source
  // that cannot be read may be one that we don't need: only the installation itself must succeed.
  const update = run('apt-get update');
  const installation = run(install);
  if (installation.status !== 0) {
    throw new Error(`"${install}" failed:\n\n${update.complaints}${installation.complaints}`);
  }
}

/** Each with the places where it may be: a path, or a name to look for on the PATH. */
function neededPrograms(forTests) {
  const programs = [];
  // A browser that somebody chose is theirs to install.
  if (!process.env.TARN_BROWSER) {
    programs.push({ package: browserPackage(), places: browserPlaces() });
  }
  if (process.platform !== 'linux') return programs;
  programs.push(
    { package: 'zenity', places: ['zenity'] },
    { package: 'xclip', places: ['xclip'] },
    { package: 'xdg-utils', places: ['xdg-open'] },
    { package: 'libglib2.0-bin', places: ['gio'] },
    { package: 'libsecret-tools', places: ['secret-tool'] },
  );
  if (forTests || !process.env.DISPLAY) {
    programs.push(
      { package: 'xvfb', places: ['Xvfb'] },
      { package: 'openbox', places: ['openbox'] },
    );
  }
  if (forTests || !process.env.DISPLAY || !process.env.DBUS_SESSION_BUS_ADDRESS) {
    programs.push(
      { package: 'dbus', places: ['dbus-daemon'] },
      { package: 'gnome-keyring', places: ['gnome-keyring-daemon'] },
    );
  }
  if (forTests) {
    programs.push(
      { package: 'xdotool', places: ['xdotool'] },
      { package: 'sqlite3', places: ['sqlite3'] },
    );
  }
  return programs;
}

/** Ubuntu has kept the older name. */
function browserPackage() {
  return /^ID=ubuntu$/m.test(textOf('/etc/os-release')) ? 'chromium-browser' : 'chromium';
}

function browserPlaces() {
  const programs = readFileSync(join(root, 'src/shell/system/browser-programs.json'), 'utf8');
  return JSON.parse(programs)[process.platform] ?? [];
}

function isInstalled(program) {
  const places = isAbsolute(program)
    ? [program]
    : (process.env.PATH ?? '').split(delimiter).map(folder => join(folder, program));
  return places.some(place => {
    try {
      accessSync(place, constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

/** Package managers are talkative: only what they complain about is kept. */
function run(command) {
  const { status, stderr, error } = spawnSync(command, {
    shell: true,
    encoding: 'utf8',
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  return { status, complaints: error?.message ?? stderr };
}

function textOf(file) {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
