import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { RemoteTransport } from '../transport/remote-transport.ts';
import { BodyRooms, type ControlPayload, controlBody } from './control-body.ts';
import {
  CONTROL_OPERATIONS,
  CONTROL_PATH,
  type ControlOperation,
  SKILLS_PATH,
} from './control-operations.ts';

const MIB = 1024 ** 2;
const BODY_BYTES_MAX = 4 * MIB;
const SKILLS_BODY_BYTES_MAX = 6 * MIB;
const EXCHANGE_MS = 15 * 60_000;

export interface ControlledServer {
  readonly baseUrl: string;
  readonly fetch: RemoteTransport;
}

/** Asks servers that are connected directly for what they do beside running the engine. */
export class DirectServerControl {
  readonly #clientFor: (connectionId: string, directory: string) => Promise<ControlledServer>;
  readonly #rooms = new BodyRooms();

  constructor(clientFor: (connectionId: string, directory: string) => Promise<ControlledServer>) {
    this.#clientFor = clientFor;
  }

  /** Fails with the server's own code where it gives one. */
  async call(
    connectionId: string,
    directory: string,
    operation: ControlOperation,
    payload: ControlPayload = {},
  ): Promise<unknown> {
    if (!CONTROL_OPERATIONS.includes(operation)) {
      throw new VerdalError('remote-control-operation-invalid');
    }
    const isUpload = operation === 'skills.publish';
    const body = controlBody({ operation, directory, payload }, this.#rooms);
    if (Buffer.byteLength(body) > (isUpload ? SKILLS_BODY_BYTES_MAX : BODY_BYTES_MAX)) {
      throw new VerdalError('remote-control-request-too-large');
    }
    const { baseUrl, fetch } = await this.#clientFor(connectionId, directory);
    const answer = await fetch(baseUrl + (isUpload ? SKILLS_PATH : CONTROL_PATH), {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body,
      signal: AbortSignal.timeout(EXCHANGE_MS),
    });
    const text = await answer.text();
    // One that refuses a request may answer before it has read all of it.
    if (answer.ok && typeof body !== 'string') this.#rooms.giveBack(body);
    return resultOf(answer, text);
  }
}

function resultOf({ ok, status }: Response, text: string): unknown {
  const result = parsed(text);
  const error = isRecord(result) ? result.error : undefined;
  if (!ok) throw new VerdalError(isErrorCode(error) ? error : statusCode(status));
  // A server without these operations answers every path with a page.
  if (result === undefined) throw new VerdalError('remote-server-features-unavailable');
  if (isRecord(result) && 'error' in result && Object.keys(result).length === 1) {
    throw new VerdalError(isErrorCode(error) ? error : 'remote-control-failed');
  }
  return result;
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function isErrorCode(value: unknown): value is string {
  return typeof value === 'string' && /^[a-z][a-z0-9-]{0,120}$/.test(value);
}

function statusCode(status: number): string {
  switch (status) {
    case 401:
    case 403:
      return 'remote-authentication-rejected';
    case 404:
    case 405:
    case 501:
      return 'remote-server-features-unavailable';
    case 413:
      return 'remote-control-request-too-large';
    case 429:
    case 503:
      return 'remote-server-features-busy';
    default:
      return 'remote-control-failed';
  }
}
