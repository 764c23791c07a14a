/**
 * The messages that wait for the agents of a managed server. It gives them to its engines itself, one
 * after another, whether or not a client is there.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';
import {
  controlRevisionSchema,
  isLiveItem,
  OUTBOX_ITEMS_MAX,
  type Outbox,
  outboxIdSchema,
  outboxItemSchema,
} from '../../../src/domain/servers/outbox.ts';
import { MANAGED_WORKSPACE_DIRECTORY } from '../../../src/domain/servers/server-tasks.ts';
import { isRecord, messageOf } from '../../../src/shared/unknown-values.ts';
import { KeptState } from '../../kept-state.ts';
import { parsed, Refusal } from '../answer.ts';
import { askEngine, EngineFailure } from '../engine-calls.ts';
import type { Environments } from './environments.ts';

const LOOK_AGAIN_MS = 100;
/** An engine that fails at once tells it by an event only. */
const BEGIN_MS = 10_000;
const UNDO_MS = 30_000;

const keptItemSchema = outboxItemSchema
  .omit({ environmentId: true, generation: true, sessionId: true })
  .extend({
    /** Under which the engine gets it. */
    messageId: z.string(),
    givenAt: z.number().optional(),
    removed: z.object({ receipt: outboxIdSchema, at: z.number(), index: z.int() }).optional(),
  });
type KeptItem = z.infer<typeof keptItemSchema>;

const keptOutboxSchema = z.object({
  environmentId: outboxIdSchema,
  sessionId: outboxIdSchema,
  paused: z.boolean(),
  controlRevision: controlRevisionSchema,
  items: z.array(keptItemSchema),
});
type KeptOutbox = z.infer<typeof keptOutboxSchema>;

const scope = { generation: z.int().min(1), sessionId: outboxIdSchema };
/** Tools would lift the rules of the session, and engines don't take permissions with a message. */
const payloadSchema = z.object({
  text: z.string(),
  agent: z.string().optional(),
  variant: z.string().optional(),
  system: z.string().optional(),
  model: z.object({ providerID: z.string(), modelID: z.string() }),
  agentParts: z.array(z.unknown()).default([]),
  parts: z.array(
    z.object({ type: z.literal('file'), mime: z.string(), filename: z.string(), url: z.string() }),
  ),
});
type Payload = z.infer<typeof payloadSchema>;
const sendSchema = payloadSchema.extend({ ...scope, requestId: outboxIdSchema });
const changeSchema = z.strictObject({
  generation: scope.generation,
  text: z.string().optional(),
  agentParts: z.array(z.unknown()).optional(),
  held: z.boolean().optional(),
  index: z.int().min(0).optional(),
  sendNow: z.literal(true).optional(),
  controlRevision: controlRevisionSchema.optional(),
  cancel: z.literal(true).optional(),
});
const undoSchema = z.strictObject({ ...scope, receipt: outboxIdSchema });
const controlSchema = z.strictObject({
  ...scope,
  paused: z.boolean(),
  controlRevision: controlRevisionSchema,
});

export class Outboxes implements AsyncDisposable {
  /** No engine gets a message before. */
  mayGive: Promise<unknown> = Promise.resolve();
  readonly #environments: Environments;
  readonly #folder: string;
  readonly #kept: KeptState<{ outboxes: KeptOutbox[] }>;
  readonly #atWork = new Map<KeptOutbox, Promise<void>>();
  readonly #giving = new Set<KeptItem>();
  readonly #end = new AbortController();

  constructor(folder: string, environments: Environments) {
    this.#environments = environments;
    this.#folder = join(folder, 'outboxes');
    const schema = z.object({ outboxes: z.array(keptOutboxSchema) });
    this.#kept = new KeptState(join(folder, 'outboxes.json'), schema, { outboxes: [] });
    for (const outbox of this.#kept.value.outboxes) this.#wake(outbox);
  }

  read(environmentId: string, sessionId: string): Outbox {
    const outbox = this.#outboxOf(environmentId, sessionId);
    this.#wake(outbox);
    const { paused, controlRevision, items } = outbox;
    const past = items.filter(item => !isLiveItem(item));
    const live = items.filter(item => !past.includes(item));
    const shown = [...past.slice(live.length - OUTBOX_ITEMS_MAX), ...live];
    return { items: shown.map(item => this.#told(outbox, item)), paused, controlRevision };
  }

  /** The same request gives the same item, however often it comes. */
  add(environmentId: string, body: unknown): unknown {
    const { requestId, generation, sessionId, ...payload } = parsed(sendSchema, body);
    const outbox = this.#outboxOf(environmentId, sessionId);
    this.#assertGeneration(outbox, generation);
    const known = outbox.items.find(item => item.requestId === requestId);
    if (known) return this.#told(outbox, known);
    if (outbox.items.filter(({ state }) => state === 'queued').length >= OUTBOX_ITEMS_MAX) {
      throw new Refusal(409, 'outbox-full');
    }
    const item: KeptItem = {
      id: `item_${randomUUID()}`,
      requestId,
      messageId: `msg_${randomBytes(12).toString('hex')}`,
      text: payload.text,
      createdAt: Date.now(),
      state: 'queued',
      held: false,
      files: payload.parts.map(({ filename, mime, url }) => {
        const data = url.slice(url.indexOf(',') + 1);
        return { filename, mime, bytes: Buffer.from(data, 'base64').length };
      }),
    };
    this.#write(item, payload);
    outbox.items.push(item);
    this.#save(outbox);
    return this.#told(outbox, item);
  }

  change(environmentId: string, id: string, body: unknown, canUndo: boolean): object {
    const { generation, controlRevision, ...change } = parsed(changeSchema, body);
    const { outbox, item } = this.#itemOf(environmentId, id);
    this.#assertGeneration(outbox, generation);
    if (item.state !== 'queued') throw new Refusal(409, 'not-queued');
    const index = outbox.items.indexOf(item);
    const firstQueued = outbox.items.findIndex(({ state }) => state === 'queued');
    if (change.sendNow) {
      this.#control(outbox, controlRevision ?? 0, false);
      item.held = false;
    }
    const place = change.sendNow ? 0 : change.index;
    if (place !== undefined) {
      outbox.items.splice(index, 1);
      outbox.items.splice(firstQueued + place, 0, item);
    }
    if (change.held !== undefined) item.held = change.held;
    if (change.text !== undefined) {
      const { text, agentParts = [] } = change;
      item.text = text;
      this.#write(item, { ...this.#payloadOf(item), text, agentParts });
    }
    if (change.cancel) {
      item.state = 'cancelled';
      if (canUndo) item.removed = { receipt: randomUUID(), at: Date.now(), index };
    }
    this.#save(outbox);
    return item.removed ? { receipt: item.removed.receipt } : {};
  }

  undo(environmentId: string, id: string, body: unknown): object {
    const { generation, receipt } = parsed(undoSchema, body);
    const { outbox, item } = this.#itemOf(environmentId, id);
    this.#assertGeneration(outbox, generation);
    const { removed } = item;
    if (removed?.receipt !== receipt || removed.at < Date.now() - UNDO_MS) {
      throw new Refusal(409, 'queue-removal-expired');
    }
    item.state = 'queued';
    delete item.removed;
    outbox.items.splice(outbox.items.indexOf(item), 1);
    outbox.items.splice(removed.index, 0, item);
    this.#save(outbox);
    return {};
  }

  control(environmentId: string, body: unknown): object {
    const { generation, sessionId, paused, controlRevision } = parsed(controlSchema, body);
    const outbox = this.#outboxOf(environmentId, sessionId);
    this.#assertGeneration(outbox, generation);
    this.#control(outbox, controlRevision, paused);
    this.#save(outbox);
    return {};
  }

  /** What waits goes on in the environment that continues this one. */
  move(from: string, to: string): void {
    for (const outbox of this.#kept.value.outboxes) {
      if (outbox.environmentId !== from) continue;
      outbox.environmentId = to;
      this.#save(outbox);
    }
  }

  async [Symbol.asyncDispose](): Promise<void> {
    this.#end.abort();
    await Promise.all(this.#atWork.values());
  }

  #control(outbox: KeptOutbox, revision: number, paused: boolean): void {
    const isRepeated = revision === outbox.controlRevision && paused === outbox.paused;
    if (revision <= outbox.controlRevision && !isRepeated) throw new Refusal(409, 'stale-control');
    Object.assign(outbox, { controlRevision: revision, paused });
  }

  #wake(outbox: KeptOutbox): void {
    if (this.#atWork.has(outbox) || this.#end.signal.aborted) return;
    this.#atWork.set(outbox, this.#work(outbox));
  }

  async #work(outbox: KeptOutbox): Promise<void> {
    while (!this.#end.signal.aborted) {
      // Also before the first look, so that this work is known by then.
      await wait(LOOK_AGAIN_MS, undefined, { signal: this.#end.signal }).catch(() => {});
      const { status } = this.#environments.get(outbox.environmentId);
      const current = outbox.items.find(item => item.state !== 'queued' && isLiveItem(item));
      const hasWork = current ?? nextOf(outbox);
      if (!hasWork || status === 'stopped' || status === 'quarantined') break;
      if (status !== 'ready' || this.#end.signal.aborted) continue;
      await this.#goOn(outbox, current).catch((error: unknown) => {
        console.warn(`An outbox has to try again: ${messageOf(error)}`);
      });
    }
    this.#atWork.delete(outbox);
  }

  async #goOn(outbox: KeptOutbox, current: KeptItem | undefined): Promise<void> {
    const states = await this.#ask(outbox, '/session/status');
    const isAtWork = isRecord(states) && Object.hasOwn(states, outbox.sessionId);
    if (!current) {
      // The user may have changed the queue while the engine was asked.
      const next = nextOf(outbox);
      if (next && !isAtWork) await this.#deliver(outbox, next);
      return;
    }
    const history = await this.#ask(outbox, `/session/${outbox.sessionId}/message`);
    const infos = (Array.isArray(history) ? history : []).map(({ info }) => info);
    const hasArrived = infos.some(({ id }) => id === current.messageId);
    const isAnswered = infos.some(({ parentID }) => parentID === current.messageId);
    const isLate = (current.givenAt ?? 0) < Date.now() - BEGIN_MS;
    if (current.state === 'intent' || current.state === 'unknown') {
      if (hasArrived) current.state = 'accepted';
      else if (isLate) current.state = 'queued';
    } else if (isAtWork) {
      current.state = 'running';
    } else if (isAnswered || isLate) {
      current.state = 'done';
      rmSync(this.#fileOf(current), { force: true });
    }
    this.#kept.save();
  }

  async #deliver(outbox: KeptOutbox, item: KeptItem): Promise<void> {
    const { text, agentParts, parts, ...options } = this.#payloadOf(item);
    Object.assign(item, { state: 'intent', givenAt: Date.now() });
    this.#kept.save();
    this.#giving.add(item);
    try {
      await this.mayGive;
      await this.#ask(outbox, `/session/${outbox.sessionId}/prompt_async`, 'POST', {
        ...options,
        messageID: item.messageId,
        parts: [{ type: 'text', text }, ...agentParts, ...parts],
      });
      item.state = 'accepted';
    } catch (error) {
      const isRefused = error instanceof EngineFailure && error.status >= 400 && error.status < 500;
      item.state = isRefused ? 'cancelled' : 'unknown';
    } finally {
      this.#giving.delete(item);
    }
    this.#kept.save();
  }

  async #ask({ environmentId }: KeptOutbox, path: string, method?: string, body?: object) {
    const { generation } = this.#environments.get(environmentId);
    const query = new URLSearchParams({ directory: MANAGED_WORKSPACE_DIRECTORY });
    const target = await this.#environments.engineOf(environmentId, generation, `${path}?${query}`);
    return askEngine(target, method, body);
  }

  #told({ environmentId, sessionId }: KeptOutbox, item: KeptItem) {
    const { generation } = this.#environments.get(environmentId);
    const { messageId: _, givenAt: __, removed: ___, ...shown } = item;
    // In doubt is only what nobody is giving to the engine any more.
    const state = this.#giving.has(item) ? ('accepted' as const) : item.state;
    return { ...shown, state, environmentId, sessionId, generation };
  }

  #assertGeneration({ environmentId }: KeptOutbox, generation: number): void {
    const environment = this.#environments.get(environmentId);
    if (environment.generation !== generation) throw new Refusal(409, 'stale-generation');
  }

  #outboxOf(environmentId: string, sessionId: string): KeptOutbox {
    this.#environments.get(environmentId);
    const { outboxes } = this.#kept.value;
    const known = outboxes.find(
      outbox => outbox.environmentId === environmentId && outbox.sessionId === sessionId,
    );
    if (known) return known;
    const made = { environmentId, sessionId, paused: false, controlRevision: 0, items: [] };
    outboxes.push(made);
    return made;
  }

  #itemOf(environmentId: string, id: string) {
    for (const outbox of this.#kept.value.outboxes) {
      const item = outbox.items.find(one => one.id === id);
      if (item && outbox.environmentId === environmentId) return { outbox, item };
    }
    throw new Refusal(404, 'no-such-item');
  }

  #save(outbox: KeptOutbox): void {
    this.#kept.save();
    this.#wake(outbox);
  }

  #fileOf({ id }: KeptItem): string {
    return join(this.#folder, `${id}.json`);
  }

  #write(item: KeptItem, payload: Payload): void {
    mkdirSync(this.#folder, { recursive: true });
    writeFileSync(this.#fileOf(item), JSON.stringify(payload));
  }

  #payloadOf(item: KeptItem): Payload {
    return payloadSchema.parse(JSON.parse(readFileSync(this.#fileOf(item), 'utf8')));
  }
}

function nextOf({ paused, items }: KeptOutbox): KeptItem | undefined {
  return paused ? undefined : items.find(({ state, held }) => state === 'queued' && !held);
}
