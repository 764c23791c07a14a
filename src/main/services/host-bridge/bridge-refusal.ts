/** Answers that the bridge gives by itself, in the form in which a tool server refuses. */
import type { OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { writeJson } from '../../../shared/node/http-bodies.ts';

const JSON_CONTENT = { 'Content-Type': 'application/json' };

export class BridgeRefusal extends Error {
  readonly status: number;
  /** The error's number in the protocol. */
  readonly code: number;
  readonly headers: OutgoingHttpHeaders;

  constructor(status: number, code: number, message: string, headers: OutgoingHttpHeaders = {}) {
    super(message);
    this.status = status;
    this.code = code;
    this.headers = headers;
  }
}

export function answerRefusal(response: ServerResponse, refusal: BridgeRefusal): void {
  const { status, code, message, headers } = refusal;
  const answer = { jsonrpc: '2.0', error: { code, message }, id: null };
  writeJson(response, status, answer, { ...headers, ...JSON_CONTENT }, true);
}
