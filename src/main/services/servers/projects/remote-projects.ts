/**
 * Gives projects of this computer a home on a server: a copy, made once and only when the user agrees.
 * Whatever is cut off goes on where it was; the way back leads into a new folder.
 */
import { hash, randomBytes } from 'node:crypto';
import { basename } from 'node:path';
import { z } from 'zod';
import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import { isNamedProjectId } from '../../../../domain/projects/projects.ts';
import { executionTargetOf, type TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { InFlight } from '../../../../shared/single-flight.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { FileAccess } from '../../files/file-access.ts';
import { log } from '../../log/log.ts';
import type { Store } from '../../store/store.ts';
import type { LocalTransferService } from '../transfers/local-transfer-service.ts';
import { EMPTY_SNAPSHOT } from '../transfers/snapshot-source.ts';
import { CopyConsents } from './copy-consents.ts';
import type { ProjectExport } from './project-export.ts';
import type { ProjectFilesService } from './project-files-service.ts';
import {
  CHAT_KEY,
  canonicalSource,
  type ProjectHomeRecord,
  type ProjectHomes,
  type ServerHome,
} from './project-homes.ts';
import { downloadParent, writeExport } from './write-export.ts';

const EXPORTS = 'remoteProjectExportIntents';
const LABEL_MAX = 200;
const NO_FOLDER = 'Project';
/** The server no longer has the copy that it made for an earlier download. */
const EXPORT_GONE: readonly (string | undefined)[] = [
  'project-export-expired',
  'project-export-released',
  'project-export-unavailable',
];

/** Nothing is left here that an upload could go on with. */
const COPY_LOST: readonly (string | undefined)[] = [
  'local-transfer-grant-expired',
  'transfer-block-corrupt',
];

const exportsSchema = z.record(z.string().max(256), z.string().regex(/^export_[0-9a-f]{32}$/));

export interface RemoteProjectsOptions {
  readonly store: Store;
  readonly homes: ProjectHomes;
  readonly access: Pick<FileAccess, 'resolve'>;
  readonly transfers: LocalTransferService;
  readonly files: Pick<ProjectFilesService, 'upload' | 'export'>;
  /** Whether the server is one that keeps projects itself. */
  readonly direct: (connectionId: string) => boolean;
  readonly confirmCopy: (connectionId: string, folders: readonly string[]) => Promise<boolean>;
  /** Fails while a task of this computer works in the folder. */
  readonly assertCopy: (folder: string) => void;
  /** Shows the project with its home among the user's projects. */
  readonly publish: (project: PublishedProject) => Promise<void>;
}

export interface PublishedProject {
  readonly source: string;
  readonly name: string;
  readonly home: ServerHome;
  /** Of a project that isn't only a folder. */
  readonly groupId: string | undefined;
}

interface Preparation {
  readonly task: TaskSettings;
  readonly requestKey: string;
  readonly connectionId: string;
  readonly key: string;
  readonly source: string | null;
  /** Fails once the server is forgotten. */
  readonly assertConnected: () => void;
}

export class RemoteProjects {
  readonly #options: RemoteProjectsOptions;
  readonly #homes: ProjectHomes;
  readonly #consents: CopyConsents;
  readonly #exports: Map<string, string>;
  readonly #preparing = new InFlight<TaskSettings>();
  readonly #downloads = new SerialQueue();
  readonly #epochs = new OperationEpochs('remote-project-operation-cancelled');
  #isClosed = false;

  constructor(options: RemoteProjectsOptions) {
    const { store, homes } = options;
    this.#options = options;
    this.#homes = homes;
    this.#consents = new CopyConsents(store);
    const exports = exportsSchema.safeParse(store.getSetting(EXPORTS, {})).data;
    this.#exports = new Map(Object.entries(exports ?? {}));
  }

  /**
   * The task as it can run where it is meant to. One for a server that keeps projects works in a
   * project there, which gets copies of its folders; the same `requestKey` copies nothing twice.
   */
  async prepare(task: TaskSettings, requestKey: string): Promise<TaskSettings> {
    const target = executionTargetOf(task);
    if (target.kind === 'local') {
      this.#homes.assertLocal(task);
      return task;
    }
    const { connectionId, directory } = target;
    if (!this.#options.direct(connectionId)) {
      if (task.folders.length === 0) return task;
      throw new VerdalError('remote-managed-folder-transfer-unavailable');
    }
    const assertConnected = this.#epochs.capture(connectionId);
    assertConnected();
    const owned = this.#ownedBy(task, connectionId, directory);
    const ownFolder = owned ? null : (task.folders[0]?.path ?? null);
    const source = owned?.source ?? task.projectPath ?? ownFolder;
    const key = owned?.key ?? keyOf(task, source, requestKey);
    const running = this.#preparing.pending(key);
    if (running) {
      await running;
      assertConnected();
      return this.prepare(task, requestKey);
    }
    const preparation = { task, requestKey, connectionId, key, source, assertConnected };
    return this.#preparing.run(key, () => this.#prepare(preparation));
  }

  /** Gives the new folder inside the parent. */
  async download(connectionId: string, directory: string, parent: string): Promise<string> {
    const assertConnected = this.#epochs.capture(connectionId);
    return this.#downloads.run(`${connectionId}\n${directory}`, () => {
      assertConnected();
      return this.#download(connectionId, directory, parent);
    });
  }

  /** The server has deleted the project. */
  forgetProject(connectionId: string, projectId: string): void {
    this.#forgetExports(key => key === exportKey({ connectionId, projectId }));
    this.#homes.remove(
      ({ home }) => home.connectionId === connectionId && home.projectId === projectId,
    );
  }

  forgetConnection(connectionId: string): void {
    this.#epochs.advance(connectionId);
    this.#forgetExports(key => key.startsWith(`${connectionId}:`));
    this.#homes.remove(({ home }) => home.connectionId === connectionId);
    this.#consents.forget(connectionId);
  }

  close(): void {
    this.#isClosed = true;
    this.#epochs.close();
  }

  /** The project in which the task's directory lies, or that it names. */
  #ownedBy(
    { projectId, projectPath }: TaskSettings,
    connectionId: string,
    directory: string,
  ): ProjectHomeRecord | undefined {
    const owned =
      this.#homes.at(connectionId, directory) ??
      (projectId ? this.#homes.get(projectId) : undefined);
    if (!owned) return undefined;
    const isOther = projectId
      ? owned.key !== projectId
      : owned.source !== null &&
        projectPath !== undefined &&
        canonicalSource(owned.source) !== canonicalSource(projectPath);
    if (isOther) throw new VerdalError('project-home-is-immutable');
    return owned;
  }

  async #prepare(preparation: Preparation): Promise<TaskSettings> {
    const { task, connectionId, key, source, assertConnected } = preparation;
    let known = this.#homes.get(key);
    if (known && known.home.connectionId !== connectionId) {
      throw new VerdalError('project-already-has-server-home');
    }
    if (known && !known.ready && !known.uploadStarted) {
      // The application ended before anything had left this computer.
      this.#drop(known);
      known = undefined;
    }
    const inputs = task.folders
      .map(({ path }) => path)
      .filter(path => source === null || canonicalSource(path) !== canonicalSource(source));
    const newInputs = inputs.filter(path => !this.#homes.get(inputKey(preparation, path)));
    await this.#askForCopies(preparation, [
      ...(source !== null && !known ? [source] : []),
      ...newInputs,
    ]);
    const { home, name } = await this.#homeFor(preparation);
    if (source !== null && task.projectId !== null && !key.startsWith(CHAT_KEY)) {
      const groupId = isNamedProjectId(key) ? key : undefined;
      await this.#options.publish({ source, name, home, groupId });
      assertConnected();
    }
    for (const path of inputs) await this.#copyInput(preparation, home, path);
    return {
      ...task,
      ...(source !== null && { projectPath: source }),
      folders: [],
      executionTarget: { kind: 'remote', connectionId, directory: home.directory },
    };
  }

  async #askForCopies(
    { connectionId, key, requestKey, assertConnected }: Preparation,
    folders: readonly string[],
  ): Promise<void> {
    if (folders.length === 0) return;
    for (const folder of folders) {
      await this.#options.access.resolve(folder);
      assertConnected();
    }
    const copies = folders.map(folder => ({
      connectionId,
      projectKey: key,
      requestKey,
      folder: canonicalSource(folder),
    }));
    if (!copies.every(copy => this.#consents.has(copy))) {
      const isWanted = await this.#options.confirmCopy(connectionId, folders);
      assertConnected();
      if (!isWanted) throw new VerdalError('project-copy-cancelled');
    }
    this.#consents.add(copies);
  }

  /** The project on the server, with the copy of its folder complete. */
  async #homeFor(preparation: Preparation): Promise<ProjectHomeRecord> {
    const { key, source, connectionId } = preparation;
    const known = this.#homes.get(key);
    if (known) return known.ready ? known : this.#upload(preparation, known);
    if (source !== null) this.#options.assertCopy(source);
    this.#assertRoom();
    const record = {
      key,
      source,
      name: (source !== null && basename(source)) || NO_FOLDER,
      home: { connectionId, projectId: newId('project'), directory: '' },
      requestId: newId('upload'),
      ready: false,
    };
    this.#homes.put(record);
    return this.#upload(preparation, record);
  }

  async #upload(preparation: Preparation, begun: ProjectHomeRecord): Promise<ProjectHomeRecord> {
    const { connectionId } = preparation;
    const { transfers, files, assertCopy } = this.#options;
    const assertCurrent = this.#whileKept(preparation, begun);
    let record = begun;
    const keep = (fields: Partial<ProjectHomeRecord>) => {
      record = { ...record, ...fields };
      this.#homes.put(record);
    };
    try {
      if (record.source !== null && record.grantId === undefined) {
        // Now that the record stands, no task of this computer can begin there any more.
        assertCopy(record.source);
        const { projectId } = record.home;
        const grantId = await this.#grant(connectionId, projectId, record.source, assertCurrent);
        keep({ grantId });
        await transfers.snapshot(grantId);
        assertCurrent();
      }
      const source =
        record.grantId === undefined
          ? EMPTY_SNAPSHOT
          : transfers.snapshotSource(record.grantId, connectionId);
      keep({ uploadStarted: true });
      const { directory } = await files.upload(connectionId, record.home.projectId, source, {
        requestId: record.requestId,
        label: labelOf(record),
        kind: 'workspace',
        initializeGit: true,
      });
      assertCurrent();
      keep({ ready: true, home: { ...record.home, directory } });
    } catch (error) {
      assertCurrent();
      const isLost = COPY_LOST.includes(portErrorCode(error));
      if (!record.uploadStarted || isLost) this.#drop(record);
      throw error;
    }
    this.#discard(record);
    return record;
  }

  /** A further folder of the task, inside the project on the server. */
  async #copyInput(preparation: Preparation, home: ServerHome, path: string): Promise<void> {
    const { connectionId, assertConnected } = preparation;
    const { transfers, files } = this.#options;
    const key = inputKey(preparation, path);
    const inputId = key.slice(INPUT_KEY.length, INPUT_KEY.length + 32);
    let record = this.#homes.get(key);
    if (!record) {
      this.#assertRoom();
      const grantId = await this.#grant(connectionId, home.projectId, path, assertConnected);
      const { label } = await transfers.snapshot(grantId).catch((error: unknown) => {
        this.#discard({ grantId });
        assertConnected();
        throw error;
      });
      assertConnected();
      const requestId = `input_${inputId}`;
      record = { key, source: null, name: label, home, requestId, grantId, ready: false };
      this.#homes.put(record);
    }
    if (record.ready || record.grantId === undefined) return;
    const assertCurrent = this.#whileKept(preparation, record);
    try {
      const source = transfers.snapshotSource(record.grantId, connectionId);
      await files.upload(connectionId, home.projectId, source, {
        requestId: record.requestId,
        label: labelOf(record),
        kind: 'input',
        inputId,
      });
    } catch (error) {
      assertCurrent();
      if (COPY_LOST.includes(portErrorCode(error))) this.#drop(record);
      throw error;
    }
    assertCurrent();
    this.#homes.put({ ...record, ready: true });
    this.#discard(record);
  }

  async #grant(
    connectionId: string,
    projectId: string,
    folder: string,
    assertCurrent: () => void,
  ): Promise<string> {
    const real = await this.#options.access.resolve(folder);
    assertCurrent();
    const { id } = await this.#options.transfers.grant(connectionId, projectId, real);
    assertCurrent();
    return id;
  }

  /** Fails once the record was forgotten, also when another one stands in its place. */
  #whileKept({ assertConnected }: Preparation, { key, requestId }: ProjectHomeRecord): () => void {
    return () => {
      assertConnected();
      if (this.#homes.get(key)?.requestId === requestId) return;
      throw new VerdalError('remote-project-operation-cancelled');
    };
  }

  #assertRoom(): void {
    if (this.#homes.isFull) throw new VerdalError('remote-project-limit');
  }

  #drop(record: ProjectHomeRecord): void {
    this.#homes.remove(({ key }) => key === record.key);
    this.#discard(record);
  }

  /** Nobody waits for it, and it changes nothing of what was achieved before. */
  #discard({ grantId }: Pick<ProjectHomeRecord, 'grantId'>): void {
    if (grantId === undefined) return;
    this.#options.transfers.discardSnapshot(grantId).catch(error => {
      log(`projects: discard a copy: ${messageOf(error)}`);
    });
  }

  async #download(connectionId: string, directory: string, folder: string): Promise<string> {
    const record = this.#homes.at(connectionId, directory);
    if (!record) throw new VerdalError('remote-project-home-required');
    const { key, source, name, home, requestId } = record;
    const assertConnected = this.#epochs.capture(connectionId);
    const assertWanted = () => {
      assertConnected();
      if (this.#homes.get(key)?.requestId === requestId) return;
      throw new VerdalError('remote-project-operation-cancelled');
    };
    const parent = await downloadParent(folder, source);
    assertWanted();
    const exported = await this.#beginExport(home, assertWanted);
    const intent = this.#exports.get(exportKey(home));
    try {
      return await writeExport(exported, { parent, name, assertWanted });
    } finally {
      await exported.dispose().catch(() => {});
      if (!this.#isClosed) {
        this.#forgetExports((key, id) => key === exportKey(home) && id === intent);
      }
    }
  }

  /** Goes on with the copy that the server made for a download which was cut off. */
  async #beginExport(home: ServerHome, assertWanted: () => void): Promise<ProjectExport> {
    const { connectionId, projectId } = home;
    const { files } = this.#options;
    const requestId = this.#exports.get(exportKey(home)) ?? this.#newExport(home);
    try {
      return await files.export(connectionId, projectId, { requestId });
    } catch (error) {
      assertWanted();
      if (!EXPORT_GONE.includes(portErrorCode(error))) throw error;
      return files.export(connectionId, projectId, { requestId: this.#newExport(home) });
    }
  }

  #newExport(home: ServerHome): string {
    const requestId = newId('export');
    this.#exports.set(exportKey(home), requestId);
    this.#saveExports();
    return requestId;
  }

  #forgetExports(isGone: (key: string, requestId: string) => boolean): void {
    const before = this.#exports.size;
    for (const [key, id] of this.#exports) if (isGone(key, id)) this.#exports.delete(key);
    if (this.#exports.size < before) this.#saveExports();
  }

  #saveExports(): void {
    this.#options.store.setSetting(EXPORTS, Object.fromEntries(this.#exports));
  }
}

const INPUT_KEY = 'input:';

function keyOf({ projectId }: TaskSettings, source: string | null, requestKey: string): string {
  if (projectId) return projectId;
  const isOwnProject = projectId === null || source === null;
  return isOwnProject ? CHAT_KEY + requestKey : canonicalSource(source);
}

/** Another request gets another copy of the same folder. */
function inputKey({ key, requestKey }: Preparation, path: string): string {
  return INPUT_KEY + hash('sha256', [key, requestKey, canonicalSource(path)].join('\0'));
}

function exportKey({ connectionId, projectId }: Omit<ServerHome, 'directory'>): string {
  return `${connectionId}:${projectId}`;
}

function labelOf({ name }: ProjectHomeRecord): string {
  return name.slice(0, LABEL_MAX).trim() === '' ? NO_FOLDER : name.slice(0, LABEL_MAX);
}

function newId(prefix: string): string {
  return `${prefix}_${randomBytes(16).toString('hex')}`;
}
