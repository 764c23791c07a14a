/** Runs things as somebody who isn't the superuser, also where the tests themselves run as root. */
import { type SpawnSyncOptions, spawnSync } from 'node:child_process';
import { chmodSync, chownSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { disposableFolder } from '../disposable-folder.ts';

/** What Linux calls "nobody"; the account is there on every machine. */
const NOBODY = 65_534;
const CHECKOUT = join(import.meta.dirname, '../../..');

export class OrdinaryUser implements Disposable {
  /** For the options of whatever is spawned. */
  readonly ids: { readonly uid: number; readonly gid: number };
  /** The project's folder, where this user can read it. */
  readonly checkout: string;
  /** The program that runs it. */
  readonly node: string;
  readonly #resources = new DisposableStack();

  constructor() {
    const { getuid, getgid } = process;
    if (!getuid || !getgid) throw new Error('this system has no users as the tests know them');
    this.ids = getuid() === 0 ? { uid: NOBODY, gid: NOBODY } : { uid: getuid(), gid: getgid() };
    const readable = spawnSync('test', ['-r', join(CHECKOUT, 'package.json')], this.ids);
    this.checkout = readable.status === 0 ? CHECKOUT : this.#copyOfCheckout();
    this.node = process.execPath.replace(CHECKOUT, this.checkout);
  }

  /** A new folder that belongs to the user and to nobody else. */
  folder(): string {
    const { path } = this.#resources.use(disposableFolder());
    chownSync(path, this.ids.uid, this.ids.gid);
    return path;
  }

  /** Hands over what a test has put into one of these folders. */
  takeAllIn(folder: string): void {
    for (const entry of readdirSync(folder, { encoding: 'utf8', recursive: true })) {
      chownSync(join(folder, entry), this.ids.uid, this.ids.gid);
    }
  }

  [Symbol.dispose](): void {
    this.#resources.dispose();
  }

  /** For a project in a folder like /root. Links take no room, but reach no other disk. */
  #copyOfCheckout(): string {
    const copy = join(this.folder(), 'checkout');
    mkdirSync(copy);
    const source = `${CHECKOUT}/.`;
    const options: SpawnSyncOptions = { stdio: ['ignore', 'ignore', 'pipe'], encoding: 'utf8' };
    let { status, stderr } = spawnSync('cp', ['-al', source, copy], options);
    if (status !== 0) {
      ({ status, stderr } = spawnSync('cp', ['-a', '--remove-destination', source, copy], options));
    }
    if (status !== 0) throw new Error(`an ordinary user can't read the project: ${stderr}`);
    // The copy has taken over the rights too.
    chmodSync(copy, 0o755);
    return copy;
  }
}
