/** Lets one turn at a time work in a project. */
import { z } from 'zod';
import { parsed, Refusal } from '../answer.ts';

/** One call of the server's own engine about a directory; with a body it changes something. */
export type AskEngine = (directory: string, path: string, body?: object) => Promise<unknown>;

/** Between the lease and the first sign of the turn. */
const BEGINS_WITHIN_MS = 60_000;

const idSchema = z.string().regex(/^[\w-]{1,128}$/);
const placeSchema = z.object({ directory: z.string().startsWith('/') });
const acquireSchema = placeSchema.extend({
  ownerId: idSchema,
  sessionId: idSchema,
  messageId: idSchema,
});
const releaseSchema = placeSchema.extend({
  ownerId: idSchema,
  generation: z.int().min(1),
  stop: z.literal(true).optional(),
});
const messagesSchema = z.array(
  z.object({
    info: z.object({
      role: z.string(),
      parentID: z.string().optional(),
      time: z.object({ completed: z.number().optional() }),
    }),
  }),
);
const statusesSchema = z.record(z.string(), z.object({ type: z.string() }));

interface Held {
  readonly lease: z.infer<typeof acquireSchema> & { readonly generation: number };
  readonly since: number;
}

export class Leases {
  readonly #ask: AskEngine;
  readonly #held = new Map<string, Held>();
  readonly #generations = new Map<string, number>();

  constructor(ask: AskEngine) {
    this.#ask = ask;
  }

  readonly operations = {
    'projects.lease.status': async (payload: unknown) => {
      const { directory } = parsed(placeSchema, payload);
      const owner = await this.#owner(directory);
      const generation = this.#generations.get(directory) ?? 0;
      return { generation, owner, available: owner === null };
    },

    'projects.lease.acquire': async (payload: unknown) => {
      const wanted = parsed(acquireSchema, payload);
      const { directory, ownerId } = wanted;
      const owner = await this.#owner(directory);
      if (owner?.ownerId === ownerId) return owner;
      // Another request may have been quicker.
      if (owner || this.#held.has(directory)) throw new Refusal(409, 'project-busy');
      const generation = (this.#generations.get(directory) ?? 0) + 1;
      this.#generations.set(directory, generation);
      const lease = { ...wanted, generation };
      this.#held.set(directory, { lease, since: Date.now() });
      return lease;
    },

    'projects.lease.release': async (payload: unknown) => {
      const { directory, ownerId, generation, stop } = parsed(releaseSchema, payload);
      const { lease } = this.#held.get(directory) ?? {};
      if (lease?.ownerId !== ownerId || lease.generation !== generation) return { released: true };
      if (stop) await this.#ask(directory, `/session/${lease.sessionId}/abort`, {});
      this.#held.delete(directory);
      return { released: true };
    },
  };

  async assertFree(directory: string): Promise<void> {
    if (await this.#owner(directory)) throw new Refusal(409, 'project-busy');
  }

  async #owner(directory: string): Promise<Held['lease'] | null> {
    const held = this.#held.get(directory);
    if (!held) return null;
    if (!(await this.#isOver(held))) return held.lease;
    if (this.#held.get(directory) === held) this.#held.delete(directory);
    return null;
  }

  /** A turn that broke off with its engine may have left anything behind: its owner has to look. */
  async #isOver({ lease, since }: Held): Promise<boolean> {
    const { directory, sessionId, messageId } = lease;
    const statuses = statusesSchema.parse(await this.#ask(directory, '/session/status'));
    if ((statuses[sessionId]?.type ?? 'idle') !== 'idle') return false;
    const told = await this.#ask(directory, `/session/${sessionId}/message`).catch(() => []);
    const replies = messagesSchema.parse(told).filter(({ info }) => info.parentID === messageId);
    if (replies.length === 0) return Date.now() - since > BEGINS_WITHIN_MS;
    return replies.every(({ info }) => info.time.completed !== undefined);
  }
}
