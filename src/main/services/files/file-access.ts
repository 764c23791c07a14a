/** Which paths the application may touch for a window or the agent, judged by where they really are. */
import { realpath } from 'node:fs/promises';
import { resolve as absolute, isAbsolute } from 'node:path';
import { isInside, isInsideAny } from './paths.ts';

export class FileAccessError extends Error {
  override readonly name = 'FileAccessError';

  constructor(message = 'path is outside the folders the user granted and the work folders') {
    super(message);
  }
}

export interface FileAccessOptions {
  /** Real paths, asked on every call, so that a new or withdrawn grant counts at once. */
  readonly grants: () => readonly string[];
  /** The folder that holds the chats' work folders. */
  readonly workRoot: string;
}

export class FileAccess {
  readonly #grants: () => readonly string[];
  readonly #workRoot: string;

  constructor({ grants, workRoot }: FileAccessOptions) {
    this.#grants = grants;
    this.#workRoot = workRoot;
  }

  /** The real path of what exists inside the roots; fails with `FileAccessError` for all else. */
  async resolve(target: string, roots?: readonly string[]): Promise<string> {
    if (!isAbsolute(target)) throw new FileAccessError('path must be absolute');
    const real = await realpath(absolute(target)).catch(() => null);
    if (real === null) throw new FileAccessError('no such file or folder');
    if (!isInsideAny(real, roots ?? (await this.roots()))) throw new FileAccessError();
    return real;
  }

  /** Null in the place of every refused path. Finds the roots once, however many paths there are. */
  async resolveAll(targets: readonly string[]): Promise<(string | null)[]> {
    const roots = await this.roots();
    return Promise.all(targets.map(target => this.resolve(target, roots).catch(() => null)));
  }

  /** Real paths: the granted folders, then the work root. */
  async roots(): Promise<string[]> {
    const workRoot = await this.workRoot();
    return [...this.#grants(), workRoot];
  }

  workRoot(): Promise<string> {
    return realOrAbsolute(this.#workRoot);
  }

  /** Judges the path as it is written, without following its links. */
  async inWorkRoot(path: string): Promise<boolean> {
    return isInside(path, await this.workRoot());
  }
}

function realOrAbsolute(folder: string): Promise<string> {
  return realpath(folder).catch(() => absolute(folder));
}
