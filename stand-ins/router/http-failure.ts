import type { ServerResponse } from 'node:http';
import { writeJson } from '../../src/shared/node/http-bodies.ts';
import type { Refusal } from './script.ts';

/** A failure that the client is told of, in the form in which the router tells it. */
export class HttpFailure extends Error {
  readonly status: number;
  readonly retryAfter: string | undefined;
  readonly metadata: Refusal['metadata'];

  constructor({ refuse, message, retryAfter, metadata }: Refusal) {
    super(message ?? `The stand-in refuses with ${refuse}`);
    this.status = refuse;
    this.retryAfter = retryAfter;
    this.metadata = metadata;
  }

  writeTo(response: ServerResponse): void {
    const { status, message, retryAfter, metadata } = this;
    const error = { code: status, message, ...(metadata && { metadata }) };
    writeJson(
      response,
      status,
      { error },
      {
        'content-type': 'application/json',
        ...(retryAfter !== undefined && { 'retry-after': retryAfter }),
      },
    );
  }
}
