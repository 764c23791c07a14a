/**
 * Asks engines where the agents work that call a tool. An engine has a connection of its own for each
 * of its folders, but nothing in a call tells which: the question goes out with the call's own answer,
 * and what the engine says comes as a request of its own.
 */
import { randomUUID } from 'node:crypto';
import {
  type JSONRPCRequest,
  ListRootsResultSchema,
  type RequestId,
} from '@modelcontextprotocol/sdk/types.js';
import { z } from 'zod';
import { folderOfRoots } from '../../host-bridge/engine-folder.ts';

/** A busy computer is slow, and no answer counts as a refusal of the user. */
const ANSWER_MS = 30_000;
/** Far more connections than engines have at one time. */
const REMEMBERED = 1024;

const answerSchema = z.object({ id: z.string(), result: ListRootsResultSchema });

export class CallerFolders {
  readonly #asked = new Map<string, PromiseWithResolvers<string>>();

  /** By the engine's connection, which never leaves its folder. */
  readonly #known = new Map<string, string>();

  async folderOf(
    connection: string | undefined,
    send: (question: JSONRPCRequest) => Promise<void>,
  ): Promise<string> {
    if (connection === undefined) return this.#ask(send);
    const known = this.#known.get(connection) ?? (await this.#ask(send));
    this.#known.set(connection, known);
    const [oldest] = this.#known.keys();
    if (this.#known.size > REMEMBERED && oldest !== undefined) this.#known.delete(oldest);
    return known;
  }

  async #ask(send: (question: JSONRPCRequest) => Promise<void>): Promise<string> {
    const id: RequestId = `folder-${randomUUID()}`;
    const answer = Promise.withResolvers<string>();
    this.#asked.set(id, answer);
    const timer = setTimeout(
      () => answer.reject(new Error('the engine tells no folder')),
      ANSWER_MS,
    ).unref();
    try {
      await send({ jsonrpc: '2.0', id, method: 'roots/list' });
      return await answer.promise;
    } finally {
      clearTimeout(timer);
      this.#asked.delete(id);
    }
  }

  /** Takes what an engine sends unasked: it may be the answer to one of the questions. */
  take(message: unknown): void {
    const { data } = answerSchema.safeParse(message);
    const asked = data && this.#asked.get(data.id);
    if (!asked) return;
    try {
      asked.resolve(folderOfRoots(data.result.roots));
    } catch (error) {
      asked.reject(error);
    }
  }
}
