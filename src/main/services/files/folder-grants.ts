/** The folders that the user picked for the agent: it works in these and nowhere else. */
import { existsSync } from 'node:fs';
import { readlink, realpath } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, parse, relative, resolve } from 'node:path';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { isRecord } from '../../../shared/unknown-values.ts';
import { readProfileSetting, saveProfileSetting } from '../store/profile-settings.ts';
import type { Store } from '../store/store.ts';
import { passesThrough } from './chosen-paths.ts';
import { canonicalPath, comparable, isInside } from './paths.ts';

const GRANTS_SETTING = 'grants.folders';
/** Where each granted folder really was when it was picked. */
const PLACES_SETTING = 'grants.places';
/** As many links as operating systems follow. */
const LINKS_MAX = 40;

/** With the application's own data the agent could grant itself more. */
export type GrantRefusal = 'invalid' | 'contains-app-data';

interface Grant {
  /** Absolute and normalised, as the user picked it. */
  readonly folder: string;
  /** Its real path at that time: a link that takes its place later grants nothing. */
  readonly place: string;
}

export class FolderGrants {
  readonly #store: Store;
  readonly #log: (text: string) => void;
  /** The real path of the folder that holds the application's data. */
  readonly #appData: string | undefined;
  #grants: readonly Grant[] = [];

  /** The seed is read only when the profile has no list that can be read. */
  constructor(
    store: Store,
    seed: () => readonly string[],
    log: (text: string) => void = () => {},
    appData?: string,
  ) {
    this.#store = store;
    this.#log = log;
    this.#appData = appData === undefined ? undefined : canonicalPath(resolve(appData));
    const stored = readProfileSetting(store, GRANTS_SETTING, null);
    if (stored === null) this.#save(this.#grantable(seed()).map(grantOf));
    else if (Array.isArray(stored)) this.#load(stored.filter(folder => !this.refusal(folder)));
  }

  list(): readonly string[] {
    return this.#grants.map(({ folder }) => folder);
  }

  /** The real paths inside which the agent may work. */
  places(): readonly string[] {
    return this.#grants.map(({ place }) => place);
  }

  /** Null when the folder is granted, be it since now or before. */
  add(folder: string): GrantRefusal | null {
    const refusal = this.refusal(folder);
    if (refusal) return refusal;
    const grant = grantOf(folder);
    if (this.#leadsOut(grant)) return 'invalid';
    const index = this.#grants.findIndex(known => isSameFolder(known.folder, folder));
    if (index < 0) this.#save([...this.#grants, grant]);
    else if (this.#grants[index]?.place !== grant.place)
      this.#save(this.#grants.with(index, grant));
    return null;
  }

  /** False when this very folder was not granted. Folders inside it that were picked too stay. */
  remove(folder: string): boolean {
    const left = this.#grants.filter(grant => !isSameFolder(grant.folder, folder));
    if (left.length === this.#grants.length) return false;
    this.#save(left);
    this.#log(`grants: revoked ${folder}`);
    return true;
  }

  /** Judges the path as it is written, without following its links. */
  allows(path: string): boolean {
    return isAbsolute(path) && insideRoots(path, this.list());
  }

  refusal(folder: unknown): GrantRefusal | null {
    if (typeof folder !== 'string' || !isAbsolute(folder) || folder.includes('\0')) {
      return 'invalid';
    }
    const written = resolve(folder);
    const touches = this.#touchesAppData(written) || this.#touchesAppData(canonicalWithin(written));
    return touches ? 'contains-app-data' : null;
  }

  /**
   * The settings without the folders that the user never picked. A folder counts by where it really
   * is: a link out of a grant would give the agent what it points to.
   */
  async filter(settings: TaskSettings): Promise<TaskSettings> {
    if (settings.folders.length === 0) return settings;
    const places = await Promise.all(settings.folders.map(({ path }) => realWithin(path)));
    const isGranted = insideOf(this.list());
    const isReallyGranted = insideOf(this.places());
    const folders = settings.folders.filter(({ path }, index) => {
      if (!isAbsolute(path) || !isGranted(path)) return false;
      const place = places[index] ?? null;
      return place === null || (isReallyGranted(place) && !this.#touchesAppData(place));
    });
    const dropped = settings.folders.length - folders.length;
    if (dropped === 0) return settings;
    this.#log(`grants: dropped ${dropped} folder(s) the user did not pick`);
    return { ...settings, folders };
  }

  /** Looks at every folder once, however many chats name it. */
  #grantable(folders: readonly string[]): readonly string[] {
    const distinct = new Map<string, string>();
    for (const folder of new Set(folders)) {
      const key = folderKey(folder);
      if (!distinct.has(key) && !this.refusal(folder)) distinct.set(key, resolve(folder));
    }
    return [...distinct.values()];
  }

  #touchesAppData(place: string): boolean {
    if (this.#appData === undefined) return false;
    const isRoot = place === parse(place).root;
    return isRoot || isInside(this.#appData, place) || isInside(place, this.#appData);
  }

  /** An agent may have laid a link in its folders for the user to pick. */
  #leadsOut({ folder, place }: Grant): boolean {
    const places = this.places();
    return passesThrough(folder, places) && !insideRoots(place, places);
  }

  #load(folders: readonly string[]): void {
    const stored = readProfileSetting(this.#store, PLACES_SETTING, {});
    const places = new Map(Object.entries(isRecord(stored) ? stored : {}));
    this.#grants = folders.map(folder => {
      const place = places.get(folder);
      return typeof place === 'string' ? { folder, place } : grantOf(folder);
    });
    // Noted once: what the folder leads to at a later start may no longer be the user's choice.
    if (folders.some(folder => !places.has(folder))) this.#save(this.#grants);
  }

  /** What could not be stored does not count either. */
  #save(grants: readonly Grant[]): void {
    this.#store.atomic(() => {
      saveProfileSetting(
        this.#store,
        GRANTS_SETTING,
        grants.map(({ folder }) => folder),
      );
      const places = grants.map(({ folder, place }) => [folder, place]);
      saveProfileSetting(this.#store, PLACES_SETTING, Object.fromEntries(places));
    });
    this.#grants = grants;
  }
}

function grantOf(folder: string): Grant {
  const written = resolve(folder);
  return { folder: written, place: canonicalWithin(written) };
}

function insideRoots(path: string, roots: readonly string[]): boolean {
  return insideOf(roots)(path);
}

/** The test of `isInsideAny` for many paths and folders: it looks at each of them only once. */
function insideOf(folders: readonly string[]): (path: string) => boolean {
  const keys = new Set(folders.map(folderKey));
  return path => {
    let key = folderKey(path);
    while (key !== '' && !keys.has(key)) key = key.slice(0, Math.max(0, key.lastIndexOf('/')));
    return key !== '';
  };
}

/** The real path of what may not exist yet; null where not even its drive does. */
async function realWithin(path: string): Promise<string | null> {
  let place = resolve(path);
  let missing = '';
  for (let links = 0; ; ) {
    const real = await realpath(place).catch(() => null);
    if (real !== null) return join(real, missing);
    const target = links < LINKS_MAX ? await targetOf(place) : null;
    if (target !== null) {
      // A link whose target is still missing: it is there that something will appear.
      place = target;
      links += 1;
    } else if (place === dirname(place)) {
      return null;
    } else {
      missing = join(basename(place), missing);
      place = dirname(place);
    }
  }
}

/** Null for what is no link. */
async function targetOf(path: string): Promise<string | null> {
  try {
    return resolve(await realpath(dirname(path)), await readlink(path));
  } catch {
    return null;
  }
}

/** The real path as far as there is one now. */
function canonicalWithin(path: string): string {
  let present = path;
  while (!existsSync(present) && present !== dirname(present)) present = dirname(present);
  return join(canonicalPath(present), relative(present, path));
}

function isSameFolder(one: string, other: string): boolean {
  return folderKey(one) === folderKey(other);
}

/** An absolute path never climbs above its start. */
function folderKey(folder: string): string {
  return comparable(resolve(folder), process.platform) ?? '';
}
