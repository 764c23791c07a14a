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

const ANSWER_MS = 3000;

const answerSchema = z.object({ id: z.string(), result: ListRootsResultSchema });

export class CallerFolders {
  readonly #asked = new Map<string, PromiseWithResolvers<string>>();

  async ask(send: (question: JSONRPCRequest) => Promise<void>): Promise<string> {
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
