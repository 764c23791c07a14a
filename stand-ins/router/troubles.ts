/** Faults of the router on demand, so that everybody who talks to it can be seen in trouble. */
import type { ServerResponse } from 'node:http';
import { z } from 'zod';
import { wait } from './answer-player.ts';
import { HttpFailure } from './http-failure.ts';

export const troubleSchema = z.strictObject({
  /** Only requests whose path begins so; any without it. */
  path: z.string().optional(),
  /** How many requests; one by default. */
  times: z.number().int().positive().optional(),
  /** Milliseconds before anything else happens. */
  delay: z.number().int().nonnegative().optional(),
  status: z.number().int().min(400).max(599).optional(),
  retryAfter: z.string().optional(),
  message: z.string().optional(),
  /** No JSON in place of an answer, or a connection cut in its midst. */
  broken: z.enum(['garbled', 'cut']).optional(),
});

export type Trouble = z.infer<typeof troubleSchema>;

export class Troubles {
  readonly #waiting: { readonly trouble: Trouble; left: number }[] = [];

  add(trouble: Trouble): void {
    this.#waiting.push({ trouble, left: trouble.times ?? 1 });
  }

  /** True when the request has had its answer. */
  async spoil(path: string, response: ServerResponse): Promise<boolean> {
    const found = this.#waiting.find(({ trouble }) => path.startsWith(trouble.path ?? '/'));
    if (!found) return false;
    found.left -= 1;
    if (found.left === 0) this.#waiting.splice(this.#waiting.indexOf(found), 1);
    const { delay, status, retryAfter, message, broken } = found.trouble;
    if (delay) await wait(delay);
    if (status) {
      throw new HttpFailure({
        refuse: status,
        ...(message !== undefined && { message }),
        ...(retryAfter !== undefined && { retryAfter }),
      });
    }
    if (broken === 'garbled') response.end('<html>A gateway in between');
    if (broken === 'cut') {
      response.writeHead(200, { 'content-type': 'application/json', 'content-length': 1000 });
      response.write('{"data":', () => response.destroy());
    }
    return broken !== undefined;
  }
}
