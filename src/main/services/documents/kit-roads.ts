/**
 * Where a kit's Python and its packages come from: from uv, where this build knows the digest of its
 * archive, else from the packages of the system.
 */
import { realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { isFile } from '../../../shared/node/file-kinds.ts';
import type { ToolkitState } from './document-kit.ts';
import { placesOnPath } from './find-soffice.ts';
import { lastLines, type RunCommand, runStep } from './kit-commands.ts';
import systemPackages from './system-packages.json' with { type: 'json' };
import { LOCKED_REQUIREMENTS, type ToolkitVersions } from './toolkit-source.ts';
import { ensureUv, UV_VERSION, type UvPlace } from './uv-program.ts';

export const TOOLKIT_PYTHON = '3.12';
const PYTHON_INSTALL_TIMEOUT_MS = 15 * 60_000;
const VENV_CREATE_TIMEOUT_MS = 5 * 60_000;
const LOCKED_PACKAGES_INSTALL_TIMEOUT_MS = 20 * 60_000;
const LOOKUP_TIMEOUT_MS = 60_000;

type PreparingStep = Extract<ToolkitState, { kind: 'preparing' }>['step'];

/** What is to be made: an environment with all packages but our own. */
interface KitOrder {
  readonly source: string;
  readonly venv: string;
  /** Its program. */
  readonly python: string;
  readonly onStep: (step: PreparingStep) => void;
}

export interface KitRoad {
  readonly versions: ToolkitVersions;
  /** For every program of the preparation. */
  readonly env: Readonly<Record<string, string>>;
  /** The packages that our own has to find. */
  readonly modules: readonly string[];
  make(order: KitOrder): Promise<void>;
}

export interface UvFolders {
  readonly pythons: string;
  readonly downloads: string;
}

export function uvRoad(place: UvPlace, { pythons, downloads }: UvFolders): KitRoad {
  const env = {
    UV_PYTHON_INSTALL_DIR: pythons,
    UV_CACHE_DIR: downloads,
    UV_NO_CONFIG: '1',
    UV_PYTHON_PREFERENCE: 'only-managed',
    UV_PYTHON_DOWNLOADS: 'automatic',
    UV_NO_PROGRESS: '1',
  };
  return {
    versions: { uv: UV_VERSION, python: TOOLKIT_PYTHON },
    env,
    modules: ['docx', 'openpyxl', 'pptx', 'pypdf', 'pdfplumber', 'pypdfium2'],
    async make({ source, venv, python, onStep }) {
      onStep('uv');
      const uv = await ensureUv(place);
      const step = (timeoutMs: number, ...args: readonly string[]) =>
        runStep(place.run, [uv, ...args], { env, timeoutMs });
      onStep('python');
      await step(PYTHON_INSTALL_TIMEOUT_MS, 'python', 'install', TOOLKIT_PYTHON);
      await step(VENV_CREATE_TIMEOUT_MS, 'venv', '--python', TOOLKIT_PYTHON, venv);
      onStep('packages');
      const packages = ['--require-hashes', '--only-binary', ':all:', '--no-deps'];
      const lock = join(source, LOCKED_REQUIREMENTS);
      const install = ['pip', 'install', '--python', python, ...packages, '-r', lock];
      await step(LOCKED_PACKAGES_INSTALL_TIMEOUT_MS, ...install);
    },
  };
}

/** Debian's Python has Debian's packages, whatever others stand before it on the path. */
const SYSTEM_PYTHON = '/usr/bin/python3';

/** Older ones would run files of the folder where they are started, so nothing is imported first. */
const CHECK_PYTHON = `import sys
if sys.version_info < (3, 11): sys.exit(f"Python {sys.version.split()[0]} is too old: 3.11 is needed")
import importlib.util as u
print(*(name for name in sys.argv[1:] if not u.find_spec(name)))`;

export async function systemRoad(platform: NodeJS.Platform, run: RunCommand): Promise<KitRoad> {
  const program = await findSystemPython(platform);
  const modules = systemPackages.modules.map(({ module }) => module);
  return {
    versions: { uv: 'none', python: program === null ? 'none' : await realpath(program) },
    env: {},
    modules,
    async make({ venv, onStep }) {
      onStep('python');
      if (program === null) {
        const all = [...systemPackages.modules, ...systemPackages.programs];
        throw await missingPackages(['python3', ...all.map(each => each.package)], platform);
      }
      const check = [program, '-c', CHECK_PYTHON, ...modules];
      const { code, stdout, stderr } = await run(check, { timeoutMs: LOOKUP_TIMEOUT_MS });
      if (code !== 0) throw new Error(`documents: ${lastLines(stderr)}`);
      const lacking = new Set(stdout.trim().split(' '));
      const packages = systemPackages.modules.filter(({ module }) => lacking.has(module));
      const programs = [];
      for (const each of systemPackages.programs) {
        if (!(await findOnPath(each.program, platform))) programs.push(each);
      }
      const missing = [...packages, ...programs].map(each => each.package);
      if (missing.length > 0) throw await missingPackages(missing, platform);
      const create = ['-m', 'venv', '--system-site-packages', '--without-pip', venv];
      await runStep(run, [program, ...create], { timeoutMs: VENV_CREATE_TIMEOUT_MS });
      onStep('packages');
    },
  };
}

async function missingPackages(
  names: readonly string[],
  platform: NodeJS.Platform,
): Promise<Error> {
  const how = (await findOnPath('apt', platform))
    ? `install them with: sudo apt install ${names.join(' ')}`
    : `install with your system's package manager: ${names.join(', ')}`;
  return new Error(`documents: some packages are missing; ${how}`);
}

async function findSystemPython(platform: NodeJS.Platform): Promise<string | null> {
  if (platform === 'linux' && (await isFile(SYSTEM_PYTHON))) return SYSTEM_PYTHON;
  return findOnPath('python3', platform);
}

async function findOnPath(name: string, platform: NodeJS.Platform): Promise<string | null> {
  for (const place of placesOnPath([name], platform, process.env)) {
    if (await isFile(place)) return place;
  }
  return null;
}
