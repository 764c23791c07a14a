/** Faults of a server on demand, so that whoever works with it can be seen in trouble. */
import type { ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { gzipSync } from 'node:zlib';
import { type Answer, bodyOf, json, send } from './answer.ts';

/** In place of an answer, without anything being done. */
const INSTEAD = {
  silent: null,
  redirect: { status: 302, headers: { location: '/elsewhere' }, body: '' },
  html: { status: 200, headers: { 'content-type': 'text/html' }, body: '<p>Some other page</p>' },
} as const satisfies Record<string, Answer | null>;

/** What happens to the true answer once the request has done its work. */
const AFTERWARDS = ['lost', 'cut', 'gzip', 'oversized', 'damaged'] as const;

export const FAULT_KINDS = [
  ...(Object.keys(INSTEAD) as (keyof typeof INSTEAD)[]),
  ...AFTERWARDS,
] as const;
export type FaultKind = (typeof FAULT_KINDS)[number];

export interface Fault {
  /** Only requests whose path begins so, or matches. */
  readonly path?: string | RegExp;
  readonly method?: string;
  /** Only this operation of the control interface. */
  readonly operation?: string;
  /** How many requests; one by default. */
  readonly times?: number;
  /** The request waits for it before anything is done. */
  readonly until?: Promise<unknown>;
  /**
   * "lost": the work is done and the connection ends without a word. "cut": it ends within the answer.
   * "oversized": the answer goes on for ever. "damaged": its first byte is another. A number is a status that comes in place of an answer.
   */
  readonly what?: FaultKind | number;
  /** Tells something else than the true answer: another version, digest or generation, a member more. */
  // biome-ignore lint/suspicious/noExplicitAny: a test knows the answer that it spoils.
  readonly changed?: (answer: any) => unknown;
}

export class Faults {
  readonly #waiting: { readonly fault: Fault; left: number }[] = [];

  add(fault: Fault): void {
    this.#waiting.push({ fault, left: fault.times ?? 1 });
  }

  clear(): void {
    this.#waiting.length = 0;
  }

  take(path: string, operation: string | null, method: string): Fault | null {
    const found = this.#waiting.find(
      ({ fault }) =>
        isOn(path, fault.path ?? '/') &&
        (fault.method ?? method) === method &&
        (fault.operation === undefined || fault.operation === operation),
    );
    if (!found) return null;
    found.left -= 1;
    if (found.left <= 0) this.#waiting.splice(this.#waiting.indexOf(found), 1);
    return found.fault;
  }
}

function isOn(path: string, wanted: string | RegExp): boolean {
  return typeof wanted === 'string' ? path.startsWith(wanted) : wanted.test(path);
}

export async function spoil(
  fault: Fault,
  work: () => Promise<Answer>,
  response: ServerResponse,
): Promise<void> {
  const { until, what, changed } = fault;
  await until;
  if (typeof what === 'number') return send(response, json({ error: 'on-demand' }, what));
  if (what === 'silent') return;
  if (what === 'redirect' || what === 'html') return send(response, INSTEAD[what]);
  const answer = await work();
  if (what === undefined && !changed) return send(response, answer);
  const body = await bodyOf(answer);
  if (changed) return send(response, json(changed(JSON.parse(body.toString())), answer.status));
  const headers = { 'content-type': 'application/json' };
  switch (what) {
    case 'lost':
      response.destroy();
      return;
    case 'cut':
      response.writeHead(answer.status, { ...headers, 'content-length': body.length + 1 });
      response.write(body, () => response.destroy());
      return;
    case 'gzip':
      return send(response, {
        status: answer.status,
        headers: { ...headers, 'content-encoding': 'gzip' },
        body: gzipSync(body),
      });
    case 'damaged':
      body.writeUInt8(body.readUInt8() ^ 1);
      return send(response, { ...answer, body });
    case 'oversized':
      return send(response, { status: answer.status, headers, body: Readable.from(blanks()) });
  }
}

/** Whoever reads it whole finds out that it is no answer only when memory is full. */
function* blanks(): Generator<Buffer> {
  const chunk = Buffer.alloc(64 * 1024, ' ');
  for (;;) yield chunk;
}
