import {
  type ClientRequest,
  Agent as HttpAgent,
  request as httpRequest,
  type IncomingMessage,
  type OutgoingHttpHeaders,
} from 'node:http';
import { Agent as HttpsAgent, request as httpsRequest } from 'node:https';

/** Short, so that no request goes into a connection that a sleep or another network has ended. */
const IDLE_CONNECTION_MS = 5000;

export interface RouterRequest {
  readonly method: string;
  readonly url: URL;
  readonly headers: OutgoingHttpHeaders;
  readonly body: Buffer;
  readonly signal: AbortSignal;
}

export interface RouterAnswer {
  readonly answer: IncomingMessage;
  /** Its body may still be on its way when the answer begins. */
  readonly asked: ClientRequest;
}

/** Keeps connections to the router open between the requests of the engines. */
export class RouterConnection {
  readonly #http = new HttpAgent({ keepAlive: true, timeout: IDLE_CONNECTION_MS });
  readonly #https = new HttpsAgent({ keepAlive: true, timeout: IDLE_CONNECTION_MS });
  readonly #timeoutMs: number;

  constructor(timeoutMs: number) {
    this.#timeoutMs = timeoutMs;
  }

  /** Gives the answer as soon as it begins. A later failure is one of the answer. */
  async ask({ method, url, headers, body, signal }: RouterRequest): Promise<RouterAnswer> {
    const secure = url.protocol === 'https:';
    const asked = (secure ? httpsRequest : httpRequest)(url, {
      method,
      headers: { ...headers, 'content-length': body.length },
      agent: secure ? this.#https : this.#http,
      timeout: this.#timeoutMs,
      signal,
    });
    const { promise, resolve, reject } = Promise.withResolvers<IncomingMessage>();
    asked.on('timeout', () => asked.destroy(new Error('upstream timeout')));
    asked.on('error', reject).on('response', answer => {
      asked.on('error', error => answer.destroy(error));
      resolve(answer);
    });
    // One that wants to change the protocol is hung up on, which is no error.
    asked.on('close', () => reject(new Error('no answer')));
    asked.end(body);
    return { answer: await promise, asked };
  }

  close(): void {
    this.#http.destroy();
    this.#https.destroy();
  }
}
