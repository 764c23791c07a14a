/** What a server answers: words of its own, or those of an engine as they come. */
import type { OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { z } from 'zod';

export interface Answer {
  readonly status: number;
  /** As names and values in turn where another server has written them. */
  readonly headers: OutgoingHttpHeaders | string[];
  readonly body: Readable | Buffer | string;
}

/** A failure that the client is told by its code. */
export class Refusal extends Error {
  readonly status: number;

  constructor(status: number, code: string) {
    super(code);
    this.status = status;
  }

  get answer(): Answer {
    const { status, message: error } = this;
    const headers = status === 401 ? { 'www-authenticate': 'Basic realm="server"' } : {};
    return json({ error }, status, headers);
  }
}

/** Refuses what isn't of the schema. */
export function parsed<T>(schema: z.ZodType<T>, value: unknown): T {
  const { data, success } = schema.safeParse(value);
  if (!success) throw new Refusal(400, 'invalid-request');
  return data;
}

export function json(value: unknown, status = 200, headers: OutgoingHttpHeaders = {}): Answer {
  const body = JSON.stringify(value);
  return {
    status,
    headers: {
      'content-type': 'application/json',
      'content-length': Buffer.byteLength(body),
      ...headers,
    },
    body,
  };
}

export async function bodyOf({ body }: Answer): Promise<Buffer> {
  return Buffer.from(body instanceof Readable ? Buffer.concat(await body.toArray()) : body);
}

export async function send(response: ServerResponse, { status, headers, body }: Answer) {
  response.writeHead(status, headers);
  if (!(body instanceof Readable)) {
    response.end(body);
    return;
  }
  // The first event of a stream can be long in coming.
  response.flushHeaders();
  // Where either side breaks off, the other sees it.
  await pipeline(body, response).catch(() => {});
}
