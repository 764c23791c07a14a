/** Prices work in the managed cloud, and keeps it within the budgets that the user agreed to. */
import { randomBytes } from 'node:crypto';
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { CloudImage, CloudQuote } from '../../../../domain/servers/cloud-records.ts';
import {
  type ConnectionMetadata,
  connectionMetadataSchema,
} from '../../../../domain/servers/remote-connections.ts';
import {
  transferDigestSchema,
  transferIdSchema,
} from '../../../../domain/servers/transfer-manifest.ts';
import { canonicalJson } from '../../../../shared/canonical-json.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';
import {
  CLOUD_DAY_BUDGET_MICROS_MAX,
  CLOUD_TASK_BUDGET_MICROS_MAX,
} from '../../../../shared/remote-input-schema.ts';
import type { Store } from '../../store/store.ts';
import { CloudLedger } from './cloud-ledger.ts';

const DEFAULT_CLOUD_EXECUTION_PROFILE = 'standard';
const CLOUD_QUOTE_MAX_AGE_MS = 15 * 60 * 1000;
/** A quote that ends sooner could end on its way to the cloud. */
const QUOTE_REMAINING_MS = 10_000;
const QUOTES_MAX = 128;

const scopeSchema = z
  .strictObject({
    connectionId: connectionMetadataSchema.unwrap().shape.id,
    projectId: transferIdSchema,
    taskScopeId: transferIdSchema,
    taskMicros: z.int().min(1).max(CLOUD_TASK_BUDGET_MICROS_MAX),
    dailyMicros: z.int().min(1).max(CLOUD_DAY_BUDGET_MICROS_MAX).optional(),
    preparedImageId: transferIdSchema.optional(),
  })
  .readonly();
/** The budget of one task. */
type BudgetScope = z.infer<typeof scopeSchema>;

const micros = z.int().min(0);
const quoteSchema = z.strictObject({
  quoteId: z.string().regex(/^[A-Za-z0-9_-]{1,128}$/),
  expiresAt: z.number(),
  profile: z.unknown(),
  computeMicros: micros,
  storageMicros: micros,
  totalMicros: micros,
});
type QuoteAnswer = z.infer<typeof quoteSchema>;

const imagesSchema = z
  .array(
    z.strictObject({
      id: transferIdSchema,
      region: z.string().max(100),
      artifactDigest: transferDigestSchema,
      createdAt: z.number(),
    }),
  )
  .max(1000);

/** The budget of one task, in millionths of a rouble. */
export interface CloudOptions {
  readonly taskScopeId: string;
  readonly taskMicros: number;
  readonly dailyMicros?: number | undefined;
  readonly preparedImageId?: string | undefined;
}

export interface CloudScope extends Omit<CloudOptions, 'taskScopeId'> {
  readonly connectionId: string;
  readonly projectId: string;
  /** None yet for a new task. */
  readonly taskScopeId?: string | undefined;
}

/** What the cloud wants to read in the request for an environment. */
export interface CloudAllocation {
  readonly taskScopeId: string;
  readonly quoteId: string;
  readonly profileId: string;
  readonly cloudBudget: CloudBudget;
  readonly preparedImageId?: string;
}

interface CloudBudget {
  readonly currency: 'RUB';
  readonly taskMicros: number;
  readonly dailyMicros?: number;
}

/** What it needs of the servers. */
export interface CloudServers {
  get(id: string): Pick<ConnectionMetadata, 'kind'>;
  projects(id: string): Promise<readonly { readonly id: string }[]>;
  requestControl(id: string, suffix: string, init?: RequestInit): Promise<unknown>;
}

interface HeldQuote {
  readonly scope: BudgetScope;
  /** By which the cloud knows it. */
  readonly quoteId: string;
  readonly quote: CloudQuote;
}

export class CloudControl {
  readonly #servers: CloudServers;
  readonly #ledger: CloudLedger;
  readonly #quotes = new Map<string, HeldQuote>();
  readonly #connections = new OperationEpochs('remote-operation-cancelled');

  constructor(store: Store, servers: CloudServers) {
    this.#servers = servers;
    this.#ledger = new CloudLedger(store);
  }

  async images(connectionId: string): Promise<readonly CloudImage[]> {
    this.#assertCloud(connectionId);
    const answer = await this.#servers.requestControl(connectionId, '/v1/cloud/images');
    return imagesSchema.parse(answer);
  }

  /** The task works on that project, and on no other. */
  registerTask(connectionId: string, projectId: string, taskScopeId: string): void {
    this.#assertCloud(connectionId);
    this.#ledger.register(taskScopeId, { connectionId, projectId });
  }

  async quote(wish: CloudScope): Promise<CloudQuote> {
    return (await this.#quote(wish)).quote;
  }

  /** The user agrees to the budget for which the quote was asked. */
  approve(ref: string): void {
    const held = this.#quotes.get(ref);
    if (!held || held.quote.expiresAt <= Date.now()) {
      throw new VerdalError('remote-cloud-quote-expired');
    }
    this.#ledger.consent(textOf(held.scope));
  }

  /** Fails unless the user has agreed to the budget. One task gets its environment by one request. */
  async allocation(
    wish: CloudScope & CloudOptions,
    requestId: string,
    sourceTaskScopeId?: string,
  ): Promise<CloudAllocation> {
    this.#assertCloud(wish.connectionId);
    const scope = scopeOf(wish);
    const { taskScopeId, preparedImageId } = scope;
    transferIdSchema.parse(requestId);
    const assertKept = this.#connections.capture(scope.connectionId);
    const assertAllowed = () => {
      assertKept();
      this.#assertRegistered(scope);
      this.#assertAgreed(scope, requestId, sourceTaskScopeId);
    };
    assertAllowed();
    const { quoteId } = this.#heldQuoteFor(scope) ?? (await this.#quote(scope));
    assertAllowed();
    this.#ledger.claim(taskScopeId, requestId);
    return {
      taskScopeId,
      quoteId,
      profileId: DEFAULT_CLOUD_EXECUTION_PROFILE,
      cloudBudget: budgetOf(scope),
      ...(preparedImageId !== undefined && { preparedImageId }),
    };
  }

  /** The task that the request began may be begun by another one. */
  releaseTask(requestId: string): void {
    this.#ledger.release(requestId);
  }

  forgetConnection(connectionId: string): void {
    this.#connections.advance(connectionId);
    for (const [ref, { scope }] of this.#quotes) {
      if (scope.connectionId === connectionId) this.#quotes.delete(ref);
    }
    this.#ledger.forgetConnection(connectionId);
  }

  async #quote(wish: CloudScope): Promise<HeldQuote> {
    const { connectionId, projectId } = wish;
    this.#assertCloud(connectionId);
    const isNew = wish.taskScopeId === undefined;
    const scope = scopeOf({ ...wish, taskScopeId: wish.taskScopeId ?? newId('task_') });
    const assertKept = this.#connections.capture(connectionId);
    const assertCurrent = () => {
      assertKept();
      this.#assertCloud(connectionId);
      if (!isNew) this.#assertRegistered(scope);
    };
    assertCurrent();
    const projects = await unlessOvertaken(this.#servers.projects(connectionId), assertCurrent);
    if (!projects.some(({ id }) => id === projectId)) {
      throw new VerdalError('remote-cloud-project-required');
    }
    const answer = quoteSchema.parse(await unlessOvertaken(this.#ask(scope), assertCurrent));
    assertWithinBudget(answer, scope);
    this.#makeRoom();
    const { quoteId, expiresAt, computeMicros, storageMicros, totalMicros } = answer;
    const { taskScopeId } = scope;
    if (isNew) this.#ledger.register(taskScopeId, { connectionId, projectId });
    const amounts = { currency: 'RUB', computeMicros, storageMicros, totalMicros } as const;
    const quote = { ref: newId('cq_'), taskScopeId, expiresAt, ...amounts };
    const held = { scope, quoteId, quote };
    this.#quotes.set(quote.ref, held);
    return held;
  }

  #ask(scope: BudgetScope): Promise<unknown> {
    const { connectionId, taskScopeId, preparedImageId } = scope;
    const body = {
      profileId: DEFAULT_CLOUD_EXECUTION_PROFILE,
      taskScopeId,
      preparedImageId,
      budget: budgetOf(scope),
    };
    const init = { method: 'POST', body: JSON.stringify(body) };
    return this.#servers.requestControl(connectionId, '/v1/cloud/quote', init);
  }

  #heldQuoteFor(scope: BudgetScope): HeldQuote | undefined {
    const text = textOf(scope);
    const soon = Date.now() + QUOTE_REMAINING_MS;
    return [...this.#quotes.values()].find(
      held => held.quote.expiresAt > soon && textOf(held.scope) === text,
    );
  }

  #makeRoom(): void {
    if (this.#quotes.size < QUOTES_MAX) return;
    for (const [ref, { quote }] of this.#quotes) {
      if (quote.expiresAt <= Date.now()) this.#quotes.delete(ref);
    }
    if (this.#quotes.size >= QUOTES_MAX) throw new VerdalError('remote-cloud-quote-limit');
  }

  #assertCloud(connectionId: string): void {
    if (this.#servers.get(connectionId).kind === 'cloud') return;
    throw new VerdalError('remote-cloud-required');
  }

  #assertRegistered(scope: BudgetScope): void {
    this.#ledger.assertOwner(scope.taskScopeId, scope);
  }

  #assertAgreed(scope: BudgetScope, requestId: string, sourceTaskScopeId?: string): void {
    const { taskScopeId } = scope;
    if (!this.#ledger.hasConsent(textOf(scope))) {
      throw new VerdalError('remote-cloud-budget-review-required');
    }
    if (sourceTaskScopeId === taskScopeId) return;
    if (sourceTaskScopeId !== undefined) throw new VerdalError('remote-cloud-task-scope-mismatch');
    if ((this.#ledger.claimOf(taskScopeId) ?? requestId) === requestId) return;
    throw new VerdalError('remote-cloud-task-scope-already-used');
  }
}

function scopeOf(wish: CloudScope): BudgetScope {
  const scope = scopeSchema.parse(wish);
  if (scope.dailyMicros === undefined || scope.dailyMicros >= scope.taskMicros) return scope;
  throw new VerdalError('remote-cloud-day-cap-below-task');
}

/** One text for each budget: the user agrees to exactly that. */
function textOf(scope: BudgetScope): string {
  const { dailyMicros = null, preparedImageId = null } = scope;
  return canonicalJson({ ...scope, dailyMicros, preparedImageId });
}

function budgetOf({ taskMicros, dailyMicros }: BudgetScope): CloudBudget {
  return { currency: 'RUB', taskMicros, ...(dailyMicros !== undefined && { dailyMicros }) };
}

function assertWithinBudget(quote: QuoteAnswer, { taskMicros }: BudgetScope): void {
  const { computeMicros, storageMicros, totalMicros, expiresAt } = quote;
  const remaining = expiresAt - Date.now();
  const fits =
    // Both are exact: what is larger than a safe integer can't equal one.
    computeMicros + storageMicros === totalMicros &&
    totalMicros <= taskMicros &&
    remaining > 0 &&
    remaining <= CLOUD_QUOTE_MAX_AGE_MS;
  if (!fits) throw new VerdalError('remote-cloud-quote-outside-budget');
}

/** Whatever the answer: once the server is removed, that is what the caller has to know. */
async function unlessOvertaken<T>(answer: Promise<T>, assertCurrent: () => void): Promise<T> {
  try {
    return await answer;
  } finally {
    assertCurrent();
  }
}

function newId(prefix: string): string {
  return prefix + randomBytes(16).toString('hex');
}
