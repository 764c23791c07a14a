/**
 * What the engines of servers ask the user. Each request is judged by itself: an odd one of another
 * chat in the same directory must not keep the others from being answered.
 */
import { z } from 'zod';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { remoteIdSchema } from '../../../shared/remote-input-schema.ts';
import type { RemoteClients } from '../servers/connections/remote-clients.ts';
import { type EngineReply, replyTo } from './engine-answers.ts';

const REQUESTS_MAX = 1000;

const header = {
  id: remoteIdSchema,
  sessionID: remoteIdSchema,
  /** The call that waits. */
  tool: z.looseObject({ messageID: remoteIdSchema, callID: z.string() }).optional(),
};

const questionRequestSchema = z
  .looseObject({ ...header, questions: z.array(z.unknown()) })
  .readonly();
export type QuestionRequest = z.infer<typeof questionRequestSchema>;

const permissionRequestSchema = z
  .looseObject({
    ...header,
    permission: z.string(),
    patterns: z.array(z.string()),
    metadata: z.record(z.string(), z.unknown()),
  })
  .readonly();
export type PermissionRequest = z.infer<typeof permissionRequestSchema>;

type Engine = Pick<RemoteClients, 'v2'>;
type Sessions = ReadonlySet<string> | Promise<ReadonlySet<string>>;

export class PendingRequests {
  /** As the engine asked them, the oldest first: it can be unable to list them later. */
  readonly #asked = new Map<string, PermissionRequest>();

  /** The engine has told of a new request for leave. */
  asked(request: unknown): void {
    const { data } = permissionRequestSchema.safeParse(request);
    if (!data) return;
    this.#asked.set(data.id, data);
    const [oldest] = this.#asked.keys();
    if (this.#asked.size > REQUESTS_MAX && oldest !== undefined) this.#asked.delete(oldest);
  }

  /** Somebody has answered it, here or elsewhere. */
  answered(requestId: string): void {
    this.#asked.delete(requestId);
  }

  /** Of the sessions. Those that were asked while nobody listened can be missing. */
  askedBy(isMeant: (sessionId: string) => boolean): readonly PermissionRequest[] {
    return [...this.#asked.values()].filter(({ sessionID }) => isMeant(sessionID));
  }

  /** Which sessions are meant may still be on its way when the engine is asked. */
  async permissions(
    { v2 }: Engine,
    directory: string,
    sessions: Sessions,
  ): Promise<readonly PermissionRequest[]> {
    const before = this.askedBy(() => true);
    const reply = await replyTo(v2.permission.list({ directory }));
    const meant = await sessions;
    // One that lacks an optional detail breaks the whole list, until it is answered.
    if (reply.response?.status === 400) return this.askedBy(id => meant.has(id));
    const known = before.filter(({ sessionID }) => meant.has(sessionID));
    const listed = requestsOf(reply, permissionRequestSchema, meant);
    const ids = new Set(listed.map(({ id }) => id));
    for (const { id } of known) if (!ids.has(id)) this.#asked.delete(id);
    return listed;
  }

  async questions(
    { v2 }: Engine,
    directory: string,
    sessions: Sessions,
  ): Promise<readonly QuestionRequest[]> {
    const reply = await replyTo(v2.question.list({ directory }));
    return requestsOf(reply, questionRequestSchema, await sessions);
  }
}

function requestsOf<T extends { readonly sessionID: string }>(
  { data, error }: EngineReply<unknown>,
  schema: z.ZodType<T>,
  sessions: ReadonlySet<string>,
): readonly T[] {
  if (error !== undefined || !Array.isArray(data)) {
    throw new VerdalError('remote-decisions-unavailable', undefined, { cause: error });
  }
  return data
    .flatMap(request => schema.safeParse(request).data ?? [])
    .filter(({ sessionID }) => sessions.has(sessionID))
    .slice(0, REQUESTS_MAX);
}
