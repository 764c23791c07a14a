/**
 * Runs git in a repository that anybody may have written, the agent included. A repository's own
 * configuration can name programs for git to run in many ways, and can change between a look at it
 * and the next command. So git never reads it: it is given a private copy of the harmless settings,
 * beside links to the repository's objects and branches. What the user has set up for all of their
 * repositories counts as ever.
 */
import { copyFile, cp, mkdir, mkdtemp, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';
import { describeRepository, type RepositoryDescription } from './describe-repository.ts';
import { configText, harmless, type RepositorySetting } from './repository-settings.ts';
import {
  type GitProcess,
  type GitRunOptions,
  type GitRunResult,
  runGit,
  startGit,
} from './run-git.ts';

/** What git must never find there. */
const WITHHELD = /^(?:config(?:\.worktree)?|hooks|.*\.lock)$/;
/** Git may be about to create them. */
const FOLDERS: readonly string[] = ['objects', 'refs', 'logs', 'info'];
const FILES: readonly string[] = ['HEAD', 'packed-refs', 'shallow'];

const SPARE_INDEX = 'spare-index';

interface CommandOptions extends Omit<GitRunOptions, 'cwd'> {
  /** For this command alone. */
  readonly settings?: Readonly<Record<string, string>>;
}

export class GuardedRepository implements AsyncDisposable {
  readonly root: string;
  /** Holds what is this working copy's own, such as its index. */
  readonly gitDir: string;
  readonly commonDir: string;
  /** All that the repository's configuration says, harmless or not. */
  readonly settings: readonly RepositorySetting[];
  readonly #privateDir: string;

  private constructor(description: RepositoryDescription, privateDir: string) {
    this.root = description.root;
    this.gitDir = description.gitDir;
    this.commonDir = description.commonDir;
    this.settings = description.settings;
    this.#privateDir = privateDir;
  }

  /** Git knows the given settings, and no others of the repository. */
  static async open(
    description: RepositoryDescription,
    settings = harmless(description.settings),
  ): Promise<GuardedRepository> {
    const dir = await mkdtemp(join(tmpdir(), 'tarn-verdal-git-'));
    const repository = new GuardedRepository(description, dir);
    try {
      await repository.#lay(settings);
    } catch (error) {
      await rm(dir, { recursive: true, force: true });
      throw error;
    }
    return repository;
  }

  static async at(root: string): Promise<GuardedRepository> {
    return GuardedRepository.open(await describeRepository(root));
  }

  run(
    args: readonly string[],
    { settings, ...options }: CommandOptions = {},
  ): Promise<GitRunResult> {
    return runGit(this.#guarded(args, settings), this.#here(options));
  }

  /** For a conversation with git; the caller ends it. */
  start(args: readonly string[]): Promise<GitProcess> {
    return startGit(this.#guarded(args), this.#here({}));
  }

  /** The output of a command that has to succeed. */
  async output(args: readonly string[], options: CommandOptions = {}): Promise<string> {
    const { code, stdout, stderr } = await this.run(args, options);
    if (code !== 0) throw new Error(stderr.trim() || `git ${args[0]} failed`);
    return stdout;
  }

  /** A place for an index beside the user's own. */
  get spareIndex(): string {
    return join(this.#privateDir, SPARE_INDEX);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.#keepAdded();
    await rm(this.#privateDir, { recursive: true, force: true });
  }

  #guarded(args: readonly string[], more: CommandOptions['settings'] = {}): readonly string[] {
    const settings = {
      'core.hooksPath': join(this.#privateDir, 'no-hooks'),
      'core.fsmonitor': 'false',
      'protocol.allow': 'never',
      'submodule.recurse': 'false',
      // Cleaning up goes on after the command, when its way to the branches is gone.
      'gc.auto': '0',
      'maintenance.auto': 'false',
      ...more,
    };
    const given = Object.entries(settings).flatMap(([name, value]) => ['-c', `${name}=${value}`]);
    return ['--no-pager', '--literal-pathspecs', ...given, ...args];
  }

  #here({ env, ...options }: Omit<GitRunOptions, 'cwd'>): GitRunOptions {
    const place = {
      GIT_DIR: this.gitDir,
      GIT_COMMON_DIR: this.#privateDir,
      GIT_WORK_TREE: this.root,
      GIT_OPTIONAL_LOCKS: '0',
      // A missing object is one: nothing is fetched from wherever the repository says.
      GIT_NO_LAZY_FETCH: '1',
    };
    return { ...options, cwd: this.root, env: { ...place, ...env } };
  }

  async #lay(settings: readonly RepositorySetting[]): Promise<void> {
    const { commonDir } = this;
    // Where nobody can write, what is there can still be read.
    const make = (name: string) =>
      mkdir(join(commonDir, name), { recursive: true }).catch(() => {});
    await Promise.all(FOLDERS.map(make));
    const shared = new Set([...(await readdir(commonDir)), ...FILES]);
    const share = (name: string) => shareEntry(join(commonDir, name), join(this.#privateDir, name));
    await Promise.all([
      writeFile(join(this.#privateDir, 'config'), configText(settings)),
      ...[...shared].filter(name => !WITHHELD.test(name)).map(share),
    ]);
  }

  /** The user's own programs may keep something beside the objects, such as the contents of large files. */
  async #keepAdded(): Promise<void> {
    const entries = await readdir(this.#privateDir, { withFileTypes: true });
    for (const folder of entries.filter(entry => entry.isDirectory())) {
      const kept = { recursive: true, force: false };
      await cp(join(this.#privateDir, folder.name), join(this.commonDir, folder.name), kept);
    }
  }
}

/** Windows lets everybody link folders, but not files: git reads a copy of the few that count. */
async function shareEntry(original: string, place: string): Promise<void> {
  if (process.platform === 'win32' && FILES.includes(basename(original))) {
    await copyFile(original, place).catch(tolerateMissing);
  } else {
    // Elsewhere the kind doesn't count.
    await symlink(original, place, 'junction');
  }
}
