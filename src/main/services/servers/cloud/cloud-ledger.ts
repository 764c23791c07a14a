/**
 * What the user agreed to in the managed cloud: the budget of each task, the project that it belongs
 * to, and the request that began it. It is written before it counts.
 */
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { connectionMetadataSchema } from '../../../../domain/servers/remote-connections.ts';
import { transferIdSchema } from '../../../../domain/servers/transfer-manifest.ts';
import type { Store } from '../../store/store.ts';

const SCOPES = 'remoteCloudTaskScopes';
const CLAIMS = 'remoteCloudTaskClaims';
const CONSENTS = 'remoteCloudConsents';
const CONSENT_MS = 24 * 60 * 60 * 1000;

const ownerSchema = z
  .strictObject({
    connectionId: connectionMetadataSchema.unwrap().shape.id,
    projectId: transferIdSchema,
  })
  .readonly();
const scopesSchema = z.record(transferIdSchema, ownerSchema);
const claimsSchema = z.record(transferIdSchema, transferIdSchema);
const consentsSchema = z.record(z.string(), z.number());
/** The key of a consent is the canonical text of a whole budget. */
const consentedSchema = z.looseObject({ connectionId: z.string() });

type TaskOwner = z.infer<typeof ownerSchema>;

export class CloudLedger {
  readonly #store: Store;
  #scopes: ReadonlyMap<string, TaskOwner>;
  #claims: ReadonlyMap<string, string>;
  #consents: ReadonlyMap<string, number>;

  constructor(store: Store) {
    this.#store = store;
    const scopes = this.#readOrSetAside(SCOPES, scopesSchema);
    const claims = this.#readOrSetAside(CLAIMS, claimsSchema);
    const consents = consentsSchema.safeParse(store.getSetting(CONSENTS, {})).data ?? {};
    this.#scopes = new Map(Object.entries(scopes ?? {}));
    this.#claims = new Map(Object.entries(claims ?? {}));
    this.#consents = new Map(Object.entries(consents).filter(([, until]) => until > Date.now()));
    // Nobody knows any more what the user's consents were for.
    if (!scopes || !claims) this.#replace(new Map(), new Map(), new Map());
  }

  register(taskScopeId: string, owner: TaskOwner): void {
    const { connectionId, projectId } = ownerSchema.parse(owner);
    const id = transferIdSchema.parse(taskScopeId);
    if (this.#scopes.has(id)) this.assertOwner(id, owner);
    const scopes = new Map(this.#scopes).set(id, { connectionId, projectId });
    this.#write(SCOPES, scopes);
    this.#scopes = scopes;
  }

  assertOwner(taskScopeId: string, { connectionId, projectId }: TaskOwner): void {
    const owner = this.#scopes.get(taskScopeId);
    if (owner?.connectionId === connectionId && owner.projectId === projectId) return;
    throw new VerdalError('remote-cloud-task-scope-mismatch');
  }

  consent(budget: string): void {
    const consents = new Map(this.#consents).set(budget, Date.now() + CONSENT_MS);
    this.#write(CONSENTS, consents);
    this.#consents = consents;
  }

  hasConsent(budget: string): boolean {
    return (this.#consents.get(budget) ?? 0) > Date.now();
  }

  /** The request that first wanted an environment for the task. */
  claimOf(taskScopeId: string): string | undefined {
    return this.#claims.get(taskScopeId);
  }

  /** The first claim stays. */
  claim(taskScopeId: string, requestId: string): void {
    const claims = new Map(this.#claims);
    claims.set(taskScopeId, this.claimOf(taskScopeId) ?? requestId);
    this.#write(CLAIMS, claims);
    this.#claims = claims;
  }

  release(requestId: string): void {
    const claims = new Map([...this.#claims].filter(([, claim]) => claim !== requestId));
    if (claims.size === this.#claims.size) return;
    this.#write(CLAIMS, claims);
    this.#claims = claims;
  }

  forgetConnection(id: string): void {
    const isOther = (connectionId: string | undefined) =>
      connectionId !== undefined && connectionId !== id;
    const scopes = [...this.#scopes].filter(([, owner]) => isOther(owner.connectionId));
    const kept = new Map(scopes);
    const claims = [...this.#claims].filter(([taskScopeId]) => kept.has(taskScopeId));
    const consents = [...this.#consents].filter(([budget]) => isOther(connectionOf(budget)));
    this.#replace(kept, new Map(claims), new Map(consents));
  }

  #replace(
    scopes: ReadonlyMap<string, TaskOwner>,
    claims: ReadonlyMap<string, string>,
    consents: ReadonlyMap<string, number>,
  ): void {
    this.#store.atomic(() => {
      this.#write(SCOPES, scopes);
      this.#write(CLAIMS, claims);
      this.#write(CONSENTS, consents);
    });
    this.#scopes = scopes;
    this.#claims = claims;
    this.#consents = consents;
  }

  #readOrSetAside<Value>(key: string, schema: z.ZodType<Value>): Value | undefined {
    const value = this.#store.getSetting(key, {});
    const { data } = schema.safeParse(value);
    if (data === undefined) this.#store.setSetting(`${key}Quarantine`, value);
    return data;
  }

  #write(key: string, entries: ReadonlyMap<string, unknown>): void {
    this.#store.setSetting(key, Object.fromEntries(entries));
  }
}

function connectionOf(budget: string): string | undefined {
  try {
    return consentedSchema.safeParse(JSON.parse(budget)).data?.connectionId;
  } catch {
    return undefined;
  }
}
