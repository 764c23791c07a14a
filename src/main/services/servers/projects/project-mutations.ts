/**
 * Changes of projects on a server, each made once: what was asked is noted before it is sent, and
 * where the answer was lost, the next change first asks what became of it.
 */
import { hash, randomBytes } from 'node:crypto';
import { z } from 'zod';
import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  transferDigestSchema,
  transferIdSchema,
} from '../../../../domain/servers/transfer-manifest.ts';
import type { Store } from '../../store/store.ts';
import { readStoredRows } from '../../store/stored-rows.ts';
import type { AskServer, ProjectControl } from './project-control.ts';
import {
  isMutationRefusal,
  type MutationResult,
  mutationResult,
  type ProjectMutation,
  projectMutationSchema,
  UPDATE_REQUIRED,
} from './project-mutation.ts';
import { projectGitStatusSchema, serverDirectorySchema } from './project-records.ts';

const SETTING = 'remoteProjectMutations';
const INTENTS_MAX = 64;
const OUTCOME_UNKNOWN = 'project-mutation-outcome-unknown';

const intentSchema = z.strictObject({
  connectionId: transferIdSchema,
  directory: serverDirectorySchema,
  requestId: transferIdSchema,
  /** Of the change. */
  fingerprint: transferDigestSchema,
});
type MutationIntent = z.infer<typeof intentSchema>;

const receiptSchema = z.strictObject({
  state: z.enum(['pending', 'done', 'failed']),
  result: z.unknown(),
});

interface ActiveMutation {
  readonly connectionId: string;
  readonly fingerprint: string;
  readonly requestId: string | undefined;
  readonly outcome: Promise<MutationResult>;
}

interface Asked {
  readonly connectionId: string;
  readonly directory: string;
  readonly mutation: ProjectMutation;
  readonly fingerprint: string;
  readonly requestId: string | undefined;
}

export class ProjectMutations {
  readonly #control: ProjectControl;
  readonly #store: Store;
  /** By their directories, as are the running ones. */
  readonly #intents: Map<string, MutationIntent>;
  readonly #active = new Map<string, ActiveMutation>();

  constructor(control: ProjectControl, store: Store) {
    this.#control = control;
    this.#store = store;
    const rows = readStoredRows(store, SETTING, intentSchema, INTENTS_MAX);
    this.#intents = new Map(
      rows.map(row => [directoryKey(row.connectionId, row.directory), row] as const),
    );
  }

  async run(
    connectionId: string,
    directory: string,
    change: ProjectMutation,
    requestId?: string,
  ): Promise<MutationResult> {
    this.#control.assertDirect(connectionId);
    const mutation = projectMutationSchema.parse(change);
    const place = serverDirectorySchema.parse(directory);
    const key = directoryKey(connectionId, place);
    const fingerprint = hash('sha256', JSON.stringify(mutation));
    const running = this.#active.get(key);
    if (running) {
      if (isSame(running, fingerprint, requestId)) return running.outcome;
      throw new VerdalError(OUTCOME_UNKNOWN);
    }
    const asked = { connectionId, directory: place, mutation, fingerprint, requestId };
    const outcome = this.#settle(key, asked);
    const active = { connectionId, fingerprint, requestId, outcome };
    this.#active.set(key, active);
    try {
      return await outcome;
    } finally {
      if (this.#active.get(key) === active) this.#active.delete(key);
    }
  }

  /** A turn begins in the project: whoever asks for the same change after it wants it made anew. */
  turnBegins(connectionId: string, directory: string): void {
    const key = directoryKey(connectionId, directory);
    if (this.#intents.has(key) && !this.#active.has(key)) this.#drop(key);
  }

  forget(connectionId: string): void {
    for (const [key, active] of this.#active) {
      if (active.connectionId === connectionId) this.#active.delete(key);
    }
    const before = this.#intents.size;
    for (const [key, intent] of this.#intents) {
      if (intent.connectionId === connectionId) this.#intents.delete(key);
    }
    if (this.#intents.size < before) this.#save();
  }

  async #settle(key: string, asked: Asked): Promise<MutationResult> {
    const ask = this.#control.begin(asked.connectionId, asked.directory);
    const earlier = this.#intents.get(key);
    if (earlier) {
      const result = await this.#outcomeOf(ask, key, earlier, asked);
      if (result) return result;
    }
    return this.#send(ask, key, asked);
  }

  /** Null when the change is to be sent, and nothing is left to find out about the earlier one. */
  async #outcomeOf(
    ask: AskServer,
    key: string,
    { requestId, directory, fingerprint }: MutationIntent,
    asked: Asked,
  ): Promise<MutationResult | null> {
    const receipt = await ask('projects.mutation.status', { requestId, directory }).catch(
      (error: unknown) => {
        if (portErrorCode(error) !== 'mutation-not-found') throw error;
        this.#drop(key);
        throw new VerdalError('remote-project-mutation-not-received');
      },
    );
    const { state, result } = receiptSchema.parse(receipt);
    if (state === 'pending') throw new VerdalError(OUTCOME_UNKNOWN);
    if (!isSame({ fingerprint, requestId }, asked.fingerprint, asked.requestId)) {
      this.#drop(key);
      return null;
    }
    if (state === 'failed') {
      this.#drop(key);
      throw new VerdalError('project-mutation-failed');
    }
    const confirmed = mutationResult(asked.mutation, result);
    const isWantedAnew = await hasMoreToDo(ask, asked);
    this.#drop(key);
    return isWantedAnew ? null : confirmed;
  }

  async #send(ask: AskServer, key: string, asked: Asked): Promise<MutationResult> {
    if (this.#intents.size >= INTENTS_MAX) throw new VerdalError('remote-project-mutation-limit');
    const { connectionId, directory, mutation, fingerprint } = asked;
    const requestId = transferIdSchema.parse(
      asked.requestId ?? `mutation_${randomBytes(16).toString('hex')}`,
    );
    this.#intents.set(key, { connectionId, directory, requestId, fingerprint });
    this.#save();
    try {
      const answer = await ask('projects.mutation', { requestId, directory, operation: mutation });
      const result = mutationResult(mutation, answer);
      this.#drop(key);
      return result;
    } catch (error) {
      const code = portErrorCode(error);
      if (!isMutationRefusal(code)) throw error;
      this.#drop(key);
      const outdated = code === 'project-invalid-mutation' && UPDATE_REQUIRED[mutation.kind];
      throw outdated ? new VerdalError(outdated) : error;
    }
  }

  #drop(key: string): void {
    this.#intents.delete(key);
    this.#save();
  }

  #save(): void {
    this.#store.setSetting(SETTING, [...this.#intents.values()]);
  }
}

/** Whether the change, which was made once, would still change something, or do no harm. */
async function hasMoreToDo(ask: AskServer, { directory, mutation }: Asked): Promise<boolean> {
  switch (mutation.kind) {
    case 'push':
    case 'write':
    case 'checkout':
      return true;
    case 'commit': {
      const answer = await ask('projects.git.status', { directory });
      const { changes, truncated } = projectGitStatusSchema.parse(answer);
      return truncated || changes.some(({ path }) => mutation.paths.includes(path));
    }
    default:
      return false;
  }
}

/** Whether somebody who asks now means the change that was asked before. */
function isSame(
  before: { readonly fingerprint: string; readonly requestId: string | undefined },
  fingerprint: string,
  requestId: string | undefined,
): boolean {
  const isSameRequest = requestId === undefined || requestId === before.requestId;
  return before.fingerprint === fingerprint && isSameRequest;
}

function directoryKey(connectionId: string, directory: string): string {
  return hash('sha256', `${connectionId}\0${directory}`);
}
