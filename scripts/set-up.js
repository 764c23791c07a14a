/**
 * Brings a machine to where the project's commands work: the packages of the lock file, then the
 * system programs that are missing. Plain JavaScript for Node.js 18 and later, because it runs
 * before the project's own Node.js is there.
 */
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { accessSync, constants, readFileSync, writeFileSync } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { delimiter, isAbsolute, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { fetchSpeechDetector } from './fetch-speech-detector.js';
import { startNpm } from './start-npm.js';

const TELL_EVERY_MS = 10_000;

const root = fileURLToPath(new URL('..', import.meta.url));

/** Answers whether packages were installed. What it can't do ends the process, with the reason. */
export async function setUp({ forTests }) {
  try {
    const installed = await installPackages();
    if (forTests) await fetchSpeechDetector();
    await installPrograms(forTests);
    return installed;
  } catch (error) {
    console.error(`\n${error.message}\n`);
    process.exit(1);
  }
}

/** Compares contents, since a checkout gives every file a new time. */
async function installPackages() {
  const folder = join(root, 'node_modules');
  const stamp = join(folder, '.set-up');
  if (textOf(stamp) === wantedPackages()) return false;
  console.log('Installing packages, which can take some minutes…');
  // An older npm would write the lock file anew in its own way: set-up changes no file of ours.
  const install = ['install', '--include=dev', '--no-save'];
  const child = startNpm(install, { cwd: root, stdio: 'inherit' });
  // For minutes packages may only arrive in npm's cache, before any is unpacked.
  const cache = process.env.npm_config_cache ?? join(homedir(), '.npm');
  const places = [folder, join(cache, '_cacache')];
  const began = Date.now();
  let most = 0;
  const status = await endOf(child, async () => {
    const arrived = await megabytesSince(began, places);
    // Some of it is cleared away again.
    most = Math.max(most, arrived);
    return `${most} MB so far`;
  });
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

async function installPrograms(forTests) {
  const needed = [...programsOfApplication(forTests), ...(forTests ? programsOfTests() : [])];
  await installMissing(needed.filter(isMissing));
  if (!forTests) installFurtherMeanwhile();
}

/**
 * What only some tasks need. The application finds it whenever it comes, and until then tells whoever
 * gives it such a task which command brings it. Root is spared that.
 */
function installFurtherMeanwhile() {
  const packages = programsOfSomeTasks()
    .filter(isMissing)
    .map(program => program.package);
  if (packages.length === 0 || process.getuid?.() !== 0 || !isInstalled('apt-get')) return;
  console.log('Programs for sandboxes, calls and office documents install themselves meanwhile.');
  // One by one: nothing waits for LibreOffice, which takes minutes.
  const commands = ['apt-get update', ...packages.map(name => installationOf([name]))];
  spawn(commands.join('; '), {
    shell: true,
    detached: true,
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    stdio: ['ignore', 'ignore', 'inherit'],
  }).unref();
}

async function installMissing(missing) {
  if (missing.length === 0) return;
  const packages = missing.map(program => program.package);
  if (!isInstalled('apt-get')) {
    throw new Error(`Please install with your system's package manager: ${packages.join(', ')}`);
  }
  if (process.getuid?.() !== 0) {
    const install = `sudo apt-get install -y --no-install-recommends ${packages.join(' ')}`;
    throw new Error(`Some programs are missing. Install them with:\n\n  ${install}`);
  }
  console.log(`Installing ${packages.join(', ')}…`);
  // A new machine has no package lists yet, and an old list names files that are gone. A source
  // that cannot be read may be one that we don't need: only the installation itself must succeed.
  const update = await run('apt-get update');
  const install = installationOf(packages);
  const installation = await run(`${install} -o APT::Status-Fd=3`);
  if (installation.status !== 0) {
    throw new Error(`"${install}" failed:\n\n${update.complaints}${installation.complaints}`);
  }
}

/** An earlier start may still be at it. */
function installationOf(packages) {
  const options = '--no-install-recommends -o DPkg::Lock::Timeout=600';
  return `apt-get install -y ${options} ${packages.join(' ')}`;
}

/**
 * Without these there is no window, or nobody can sign in. As all programs here, each has the places
 * where it may be: a path, or a name to look for on the PATH.
 */
function programsOfApplication(forTests) {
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
  return programs;
}

function programsOfSomeTasks() {
  if (process.platform !== 'linux') return [];
  const { modules, programs, office } = documentPackages();
  return [
    { package: 'bubblewrap', places: ['bwrap'] },
    { package: 'socat', places: ['socat'] },
    // Records calls, and knows those in a browser by their windows.
    { package: 'pulseaudio-utils', places: ['parec'] },
    { package: 'xdotool', places: ['xdotool'] },
    ...modules.map(({ module, package: name }) => ({
      package: name,
      places: [`/usr/lib/python3/dist-packages/${module}`],
    })),
    ...programs.map(({ program, package: name }) => ({ package: name, places: [program] })),
    ...office.map(name => ({ package: name, places: ['soffice'] })),
  ];
}

function programsOfTests() {
  if (process.platform !== 'linux') return [];
  return [
    ...programsOfSomeTasks(),
    { package: 'pulseaudio', places: ['pulseaudio'] },
    { package: 'dunst', places: ['dunst'] },
    { package: 'scrot', places: ['scrot'] },
    { package: 'x11-xkb-utils', places: ['setxkbmap'] },
    { package: 'sqlite3', places: ['sqlite3'] },
    { package: 'opus-tools', places: ['opusinfo'] },
    { package: 'zbar-tools', places: ['zbarimg'] },
    // Gives the runs in a virtual machine their loopback.
    { package: 'iproute2', places: ['ip'] },
    // Compiles and runs what is written in C# for Windows.
    { package: 'mono-mcs', places: ['mcs'] },
  ];
}

function documentPackages() {
  const file = join(root, 'src/main/services/documents/system-packages.json');
  return JSON.parse(readFileSync(file, 'utf8'));
}

function isMissing({ places }) {
  return !places.some(isInstalled);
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
async function run(command) {
  const child = spawn(command, {
    shell: true,
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    stdio: ['ignore', 'ignore', 'pipe', 'pipe'],
  });
  const [, , stderr, steps] = child.stdio;
  let complaints = '';
  stderr.setEncoding('utf8').on('data', text => {
    complaints += text;
  });
  let step = 'reading the lists of packages';
  // Lines such as "pmstatus:xclip:40.0:Unpacking xclip (amd64)".
  steps.setEncoding('utf8').on('data', text => {
    step = /:(\d+)[.\d]*:([^:\n]+)\n$/.exec(text)?.slice(1).join(' %: ') ?? step;
  });
  return { status: await endOf(child, () => step), complaints };
}

/** Says now and then how far a command is that can take minutes. */
async function endOf(child, progress) {
  const timer = setInterval(async () => {
    const words = await progress();
    if (child.exitCode === null) console.log(`  ${words}`);
  }, TELL_EVERY_MS);
  try {
    const [status] = await once(child, 'close');
    return status;
  } finally {
    clearInterval(timer);
  }
}

/** What has come into the folders: their files change while they are counted. */
async function megabytesSince(time, folders) {
  let bytes = 0;
  for (const folder of folders) {
    const entries = await readdir(folder, { recursive: true }).catch(() => []);
    const files = await Promise.all(
      entries.map(entry => lstat(join(folder, entry)).catch(() => null)),
    );
    for (const file of files) if (file && file.ctimeMs >= time) bytes += file.size;
  }
  return Math.round(bytes / 1e6);
}

function textOf(file) {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
