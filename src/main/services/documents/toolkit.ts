/**
 * Prepares the programs for office documents on this computer when they are first needed, and tells
 * where they are. A kit stays on the disk and serves every later run with the same package.
 */
import { cp, mkdir, readdir, readFile, realpath, rm, writeFile } from 'node:fs/promises';
import { isAbsolute, join, relative, sep } from 'node:path';
import { z } from 'zod';
import { PINNED_FILES, type PinnedFiles } from '../../../shared/build-settings.ts';
import { Emitter } from '../../../shared/emitter.ts';
import { writeFileAtomic } from '../../../shared/node/atomic-write.ts';
import { isFile } from '../../../shared/node/file-kinds.ts';
import { singleFlight } from '../../../shared/single-flight.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { DOCUMENTS_DIR_NAME, type DocumentKit, type ToolkitState } from './document-kit.ts';
import { type Download, defaultDownload } from './download.ts';
import { findSoffice } from './find-soffice.ts';
import { lastLines, type RunCommand, runCommand } from './kit-commands.ts';
import { type KitRoad, systemRoad, uvRoad } from './kit-roads.ts';
import { writeShims } from './shims.ts';
import { readSkillFiles, TOOLKIT_PACKAGE, type ToolkitFile, toolkitId } from './toolkit-source.ts';
import { isUvPinned } from './uv-program.ts';

const SITE_PACKAGES_LOOKUP_TIMEOUT_MS = 60_000;
const IMPORT_CHECK_TIMEOUT_MS = 120_000;

const OWN_MODULES = [`${TOOLKIT_PACKAGE}.cli`, `${TOOLKIT_PACKAGE}.server`];
const PRINT_SITE_PACKAGES = 'import sysconfig; print(sysconfig.get_path("purelib"))';

const readyMark = z.object({ id: z.string() });

export interface ToolkitOptions {
  /** The data folder that the profiles of this computer share. */
  readonly userData: string;
  /** The folder that ships with the application. */
  readonly source: () => Promise<string>;
  readonly log?: (line: string) => void;
  readonly platform?: NodeJS.Platform;
  readonly arch?: string;
  readonly run?: RunCommand;
  readonly download?: Download;
  readonly findSoffice?: () => Promise<string | null>;
  readonly pinned?: PinnedFiles;
}

export class DocumentToolkit {
  /** Stays the same for every kit. */
  readonly binDir: string;
  readonly previewsDir: string;
  readonly downloadsDir: string;
  readonly skillFiles: () => Promise<readonly ToolkitFile[]>;

  readonly #options: Required<ToolkitOptions>;
  readonly #root: string;
  readonly #changes: Emitter<ToolkitState>;
  #state: ToolkitState = { kind: 'absent' };
  #preparation: Promise<DocumentKit> | null = null;

  constructor(options: ToolkitOptions) {
    const { log = () => {}, platform = process.platform } = options;
    this.#options = {
      log,
      platform,
      arch: process.arch,
      run: runCommand,
      download: defaultDownload,
      findSoffice: () => findSoffice(platform, process.env),
      pinned: PINNED_FILES,
      ...options,
    };
    this.#root = join(options.userData, DOCUMENTS_DIR_NAME);
    this.binDir = join(this.#root, 'bin');
    this.previewsDir = join(options.userData, 'document-previews');
    this.downloadsDir = join(options.userData, 'document-downloads');
    this.skillFiles = singleFlight(async () => readSkillFiles(await options.source()));
    this.#changes = new Emitter(error => log(`documents: listener failed: ${messageOf(error)}`));
  }

  current(): DocumentKit | null {
    return this.#state.kind === 'ready' ? this.#state.kit : null;
  }

  status(): ToolkitState {
    return this.#state;
  }

  subscribe(listener: (state: ToolkitState) => void): () => void {
    return this.#changes.subscribe(listener);
  }

  /** Also looks again for a LibreOffice that was missing when the kit became ready. */
  async prepareRoot(): Promise<void> {
    await mkdir(this.binDir, { recursive: true });
    const kit = this.current();
    if (kit && kit.soffice === null) await this.#completeWithOffice(kit);
  }

  /** The kit, prepared when need be. A failure reaches all who wait; the next call tries again. */
  async ensure(): Promise<DocumentKit> {
    const kit = this.current();
    if (kit) return kit;
    this.#preparation ??= this.#prepareAndTell().finally(() => {
      this.#preparation = null;
    });
    return this.#preparation;
  }

  async #prepareAndTell(): Promise<DocumentKit> {
    try {
      const kit = await this.#prepare();
      this.#become({ kind: 'ready', kit });
      return kit;
    } catch (error) {
      const message = messageOf(error);
      this.#options.log(`documents: preparation failed: ${message}`);
      this.#become({ kind: 'error', message });
      throw error;
    }
  }

  #become(state: ToolkitState): void {
    this.#state = state;
    this.#changes.emit(state);
  }

  async #completeWithOffice(kit: DocumentKit): Promise<void> {
    const soffice = await this.#options.findSoffice();
    if (soffice === null || this.current() !== kit) return;
    const complete = { ...kit, soffice };
    await writeShims(complete, this.#options.platform);
    this.#become({ kind: 'ready', kit: complete });
  }

  async #prepare(): Promise<DocumentKit> {
    const { log, platform } = this.#options;
    const source = await this.#options.source();
    const road = await this.#road();
    const id = await toolkitId(source, road.versions);
    const folder = join(this.#root, 'kits', id);
    const python = join(
      folder,
      'venv',
      ...(platform === 'win32' ? ['Scripts', 'python.exe'] : ['bin', 'python']),
    );
    const soffice = await this.#options.findSoffice();
    const kit = { id, python, binDir: this.binDir, soffice };
    if (await isReady(folder, kit)) {
      await writeShims(kit, platform);
      return kit;
    }

    log(`documents: preparing toolkit ${id}`);
    await rm(folder, { recursive: true, force: true });
    await mkdir(folder, { recursive: true });
    await road.make({
      source,
      venv: join(folder, 'venv'),
      python,
      onStep: step => this.#become({ kind: 'preparing', step }),
    });
    await this.#addPackage(source, folder, python, road);
    const mark = { id, ...road.versions, at: new Date().toISOString() };
    await writeFileAtomic(join(folder, 'ready.json'), JSON.stringify(mark));
    await writeShims(kit, platform);
    await this.#removeOldKits(id);
    await this.#removeOldPythons(folder);
    await rm(this.downloadsDir, { recursive: true, force: true }).catch(() => {});
    log(`documents: toolkit ${id} ready`);
    return kit;
  }

  async #road(): Promise<KitRoad> {
    const { pinned, platform, run } = this.#options;
    if (!isUvPinned(pinned)) return systemRoad(platform, run);
    const place = { ...this.#options, root: join(this.#root, 'uv') };
    return uvRoad(place, { pythons: this.#pythons, downloads: this.downloadsDir });
  }

  get #pythons(): string {
    return join(this.#root, 'python');
  }

  /** The kit keeps a copy of our package: an update of the application may replace the shipped one. */
  async #addPackage(
    source: string,
    folder: string,
    python: string,
    { env, modules }: KitRoad,
  ): Promise<void> {
    const { run } = this.#options;
    const packages = join(folder, 'src');
    await cp(join(source, TOOLKIT_PACKAGE), join(packages, TOOLKIT_PACKAGE), {
      recursive: true,
      filter: path => !path.includes('__pycache__'),
    });
    const lookup = await run([python, '-c', PRINT_SITE_PACKAGES], {
      env,
      timeoutMs: SITE_PACKAGES_LOOKUP_TIMEOUT_MS,
    });
    const site = lookup.stdout.trim();
    if (lookup.code !== 0 || site === '') {
      throw new Error(`documents: no site-packages in the kit: ${lastLines(lookup.stderr)}`);
    }
    await writeFile(join(site, 'tarn_docs.pth'), `${packages}\n`);
    const imports = `import ${[...OWN_MODULES, ...modules].join(', ')}`;
    const check = await run([python, '-c', imports], { env, timeoutMs: IMPORT_CHECK_TIMEOUT_MS });
    if (check.code !== 0) {
      throw new Error(`documents: the kit does not import: ${lastLines(check.stderr)}`);
    }
  }

  async #removeOldKits(id: string): Promise<void> {
    const kits = join(this.#root, 'kits');
    for (const name of await readdir(kits)) {
      if (name !== id) await this.#remove(join(kits, name), `old kit ${name}`);
    }
  }

  /** Keeps the one on which the kit's environment stands. */
  async #removeOldPythons(folder: string): Promise<void> {
    const config = await readFile(join(folder, 'venv', 'pyvenv.cfg'), 'utf8').catch(() => '');
    const home = /^home[ \t]*=[ \t]*(.+)$/m.exec(config)?.[1]?.trim();
    if (!home) return;
    const pythons = this.#pythons;
    const used = [firstPart(pythons, home), await realFirstPart(pythons, home)];
    if (used.some(name => name === '' || name.startsWith('..'))) return;
    for (const name of await readdir(pythons)) {
      if (used.includes(name) || name.startsWith('.')) continue;
      await this.#remove(join(pythons, name), `old Python ${name}`);
    }
  }

  async #remove(path: string, what: string): Promise<void> {
    try {
      await rm(path, { recursive: true, force: true });
    } catch (error) {
      this.#options.log(`documents: cannot remove ${what}: ${messageOf(error)}`);
    }
  }
}

async function isReady(folder: string, { id, python }: DocumentKit): Promise<boolean> {
  try {
    const mark = readyMark.parse(JSON.parse(await readFile(join(folder, 'ready.json'), 'utf8')));
    return mark.id === id && (await isFile(python));
  } catch {
    return false;
  }
}

function firstPart(folder: string, path: string): string {
  const way = relative(folder, path);
  // Another drive of Windows has no way there.
  return isAbsolute(way) ? '..' : (way.split(sep)[0] ?? '');
}

async function realFirstPart(folder: string, path: string): Promise<string> {
  try {
    return firstPart(await realpath(folder), await realpath(path));
  } catch {
    return '..';
  }
}
