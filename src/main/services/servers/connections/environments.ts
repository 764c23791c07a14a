/** The environments of managed servers, and the requests that make new ones. */
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  environmentSchema,
  managedProjectSchema,
  type RemoteEnvironment,
} from '../../../../domain/servers/environments.ts';
import { transferIdSchema } from '../../../../domain/servers/transfer-manifest.ts';
import { canonicalJson } from '../../../../shared/canonical-json.ts';
import { remoteIdSchema } from '../../../../shared/remote-input-schema.ts';
import { isRecord, ownValue } from '../../../../shared/unknown-values.ts';
import type { Store } from '../../store/store.ts';
import type { CloudControl, CloudOptions } from '../cloud/cloud-control.ts';
import type { ServerManagement } from './management.ts';
import type { SavedServers } from './saved-servers.ts';
import { isGeneration, type ServerAccess } from './server-access.ts';

const ENVIRONMENTS = '/v1/environments';
const environmentsSchema = z.array(environmentSchema).max(10_000);
const projectsSchema = z.array(managedProjectSchema).max(1000);

const JOURNAL = 'remoteAllocationRequests';
const JOURNAL_MAX = 10_000;
const clonePurposeSchema = z.enum(['resume', 'fork']);
const sentSchema = z.looseObject({
  projectId: z.string(),
  sourceEnvironmentId: z.string().optional(),
  /** Missing in entries of earlier versions. */
  clonePurpose: clonePurposeSchema.optional(),
  /** Taken as it is: an object schema would put its members into another order. */
  body: z.custom<Readonly<Record<string, unknown>>>(isRecord),
});

export interface AllocationRequest {
  readonly projectId: string;
  readonly sourceEnvironmentId: string | undefined;
  readonly cloudOptions: CloudOptions | undefined;
  readonly clonePurpose: 'resume' | 'fork';
}

interface Allocation {
  readonly fingerprint: string;
  readonly result: Promise<RemoteEnvironment>;
}

export interface EnvironmentsOptions {
  readonly store: Store;
  readonly saved: SavedServers;
  readonly access: ServerAccess;
  readonly management: ServerManagement;
  readonly cloud: CloudControl;
}

export class ServerEnvironments {
  readonly #options: EnvironmentsOptions;
  readonly #allocating = new Map<string, Allocation>();

  constructor(options: EnvironmentsOptions) {
    this.#options = options;
  }

  async projects(id: string): Promise<z.infer<typeof projectsSchema>> {
    return projectsSchema.parse(await this.#options.management.call(id, '/v1/projects'));
  }

  async list(id: string): Promise<readonly RemoteEnvironment[]> {
    const { saved, access, management } = this.#options;
    if (saved.get(id).metadata.kind === 'opencode') return [];
    const found = environmentsSchema.parse(await management.call(id, ENVIRONMENTS));
    return found.map(environment => access.observe(id, environment));
  }

  async read(id: string, environmentId: string): Promise<RemoteEnvironment> {
    if (!remoteIdSchema.safeParse(environmentId).success) {
      throw new VerdalError('invalid-environment-id');
    }
    return this.#ask(id, `/${environmentId}`);
  }

  async stop(id: string, environmentId: string, generation: number): Promise<RemoteEnvironment> {
    if (!remoteIdSchema.safeParse(environmentId).success || !isGeneration(generation)) {
      throw new VerdalError('invalid-environment-generation');
    }
    return this.#ask(id, `/${environmentId}/stop`, { generation });
  }

  /** Asked again with the same id, also after a restart, it sends the same request. */
  async allocate(
    id: string,
    requestId: string,
    request: AllocationRequest,
  ): Promise<RemoteEnvironment> {
    if (!transferIdSchema.safeParse(requestId).success) {
      throw new VerdalError('invalid-allocation-request');
    }
    const fingerprint = canonicalJson(request);
    const key = `${id}:${requestId}`;
    const running = this.#allocating.get(key);
    if (running) {
      if (running.fingerprint === fingerprint) return running.result;
      throw new VerdalError('remote-allocation-request-conflict');
    }
    const result = this.#allocate(id, requestId, request);
    this.#allocating.set(key, { fingerprint, result });
    try {
      return await result;
    } finally {
      this.#allocating.delete(key);
    }
  }

  completeAllocation(id: string, requestId: string): void {
    this.#forgetRequests(key => key === `${id}:${requestId}`);
  }

  forget(id: string): void {
    this.#forgetRequests(key => key.startsWith(`${id}:`));
  }

  async #allocate(
    id: string,
    requestId: string,
    request: AllocationRequest,
  ): Promise<RemoteEnvironment> {
    const assertConnected = this.#connectionCheck(id);
    assertConnected();
    await this.list(id);
    assertConnected();
    const key = `${id}:${requestId}`;
    const entry = ownValue(this.#journal(), key);
    if (entry !== undefined) {
      const { data: sent } = sentSchema.safeParse(entry);
      if (sent && isSameRequest(sent, request)) return this.#send(id, sent.body, assertConnected);
      throw new VerdalError('remote-allocation-request-conflict');
    }
    const body = await this.#bodyOf(id, requestId, request, assertConnected);
    const journal = this.#journal();
    if (Object.keys(journal).length >= JOURNAL_MAX) {
      throw new VerdalError('remote-allocation-journal-limit');
    }
    const { projectId, sourceEnvironmentId, clonePurpose } = request;
    const sent = { projectId, sourceEnvironmentId, clonePurpose, body };
    // Written first: when the answer is lost, the repeat must say the same.
    this.#options.store.setSetting(JOURNAL, { ...journal, [key]: sent });
    return this.#send(id, body, assertConnected);
  }

  async #bodyOf(
    id: string,
    requestId: string,
    { projectId, sourceEnvironmentId, cloudOptions, clonePurpose }: AllocationRequest,
    assertConnected: () => void,
  ): Promise<Readonly<Record<string, unknown>>> {
    const { saved, cloud } = this.#options;
    const project = (await this.projects(id)).find(known => known.id === projectId);
    assertConnected();
    if (!project) throw new VerdalError('remote-published-project-required');
    if (
      sourceEnvironmentId !== undefined &&
      !transferIdSchema.safeParse(sourceEnvironmentId).success
    ) {
      throw new VerdalError('invalid-source-environment');
    }
    if ((saved.get(id).metadata.kind === 'cloud') !== Boolean(cloudOptions)) {
      throw new VerdalError('remote-cloud-budget-scope-required');
    }
    const source =
      sourceEnvironmentId === undefined ? undefined : await this.read(id, sourceEnvironmentId);
    assertConnected();
    if (source && (source.projectId !== projectId || source.status !== 'stopped')) {
      throw new VerdalError('remote-source-checkpoint-required');
    }
    const charged =
      cloudOptions &&
      (await cloud.allocation(
        { connectionId: id, projectId, ...cloudOptions },
        requestId,
        clonePurpose === 'resume' ? source?.taskScopeId : undefined,
      ));
    assertConnected();
    return {
      requestId,
      projectId,
      inputDigest: source?.inputDigest ?? project.inputDigest,
      ...(source && { sourceEnvironmentId, clonePurpose }),
      ...charged,
    };
  }

  async #send(id: string, body: unknown, assertConnected: () => void): Promise<RemoteEnvironment> {
    const environment = await this.#ask(id, '', body);
    assertConnected();
    return environment;
  }

  async #ask(id: string, path: string, body?: unknown): Promise<RemoteEnvironment> {
    const { access, management } = this.#options;
    const init = body === undefined ? {} : { method: 'POST', body: JSON.stringify(body) };
    const answer = await management.call(id, ENVIRONMENTS + path, init);
    return access.observe(id, environmentSchema.parse(answer));
  }

  /** Whoever connects anew, or renews a grant, ends what was asked before. */
  #connectionCheck(id: string): () => void {
    const { saved, access } = this.#options;
    const lifetime = access.lifetime(id);
    return () => {
      const isConnected = saved.has(id) && saved.get(id).metadata.status === 'connected';
      if (lifetime && !lifetime.aborted && isConnected) return;
      throw new VerdalError('remote-operation-cancelled');
    };
  }

  #journal(): Readonly<Record<string, unknown>> {
    const journal = this.#options.store.getSetting(JOURNAL, {});
    return isRecord(journal) ? journal : {};
  }

  #forgetRequests(isGone: (key: string) => boolean): void {
    const entries = Object.entries(this.#journal());
    const others = entries.filter(([key]) => !isGone(key));
    if (others.length === entries.length) return;
    this.#options.store.setSetting(JOURNAL, Object.fromEntries(others));
  }
}

function isSameRequest(
  { projectId, sourceEnvironmentId, clonePurpose, body }: z.infer<typeof sentSchema>,
  request: AllocationRequest,
): boolean {
  return (
    projectId === request.projectId &&
    sourceEnvironmentId === request.sourceEnvironmentId &&
    (clonePurpose ?? body.clonePurpose ?? 'resume') === request.clonePurpose
  );
}
