/** Which requests of controlling computers are written down, and as what. */

import { isPeerMethod } from '../../../../domain/computers/peer-methods.ts';
import {
  isPeerPortRead,
  PEER_PORT_FLEETING_METHODS,
} from '../../../../domain/computers/peer-ports.ts';
import type { PortResult } from '../../../../domain/computers/port-result.ts';
import type { RemoteControlAuditEntry } from '../../../../domain/computers/remote-control.ts';
import { legacyPortErrorCode } from '../../../../domain/ports/port-errors.ts';
import { PORT_METHODS } from '../../../../shared/ports-api.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import { isChangeMethod } from './change-methods.ts';

const METHOD_MAX = 64;
const CHAT_ID_MAX = 128;
const PORT_ID = /^[A-Za-z0-9_.:-]{1,128}$/;
/** Names that somebody made up share one, or they would push everything else out of the list. */
const UNKNOWN_METHOD = 'unknown';

const PORT_METHOD_NAMES: ReadonlySet<string> = new Set(
  Object.entries(PORT_METHODS).flatMap(([family, methods]) =>
    methods.map(method => `${family}.${method}`),
  ),
);

export interface AuditedRequest {
  readonly method: string;
  readonly chatId: string | null;
  /** Whether it is written down also when it went well. */
  readonly changes: boolean;
  /** What comes by the hundred is written once in a while under this name. */
  readonly kind?: string;
}

export function auditedRequest(method: string, params: unknown): AuditedRequest {
  const fields = isRecord(params) ? params : {};
  if (method === 'port.call' && typeof fields.method === 'string') {
    return auditedPortCall(fields.method, fields.args);
  }
  const { chat_id } = fields;
  return {
    method: method.slice(0, METHOD_MAX),
    chatId: typeof chat_id === 'string' ? chat_id.slice(0, CHAT_ID_MAX) : null,
    changes: isChangeMethod(method),
    ...(!isPeerMethod(method) && { kind: UNKNOWN_METHOD }),
  };
}

function auditedPortCall(method: string, args: unknown): AuditedRequest {
  const [first]: readonly unknown[] = Array.isArray(args) ? args : [];
  const name = `app:${method}`.slice(0, METHOD_MAX);
  const isKnown = PORT_METHOD_NAMES.has(method);
  return {
    method: name,
    chatId: typeof first === 'string' && PORT_ID.test(first) ? first : null,
    changes: !isPeerPortRead(method),
    ...(!isKnown && { kind: UNKNOWN_METHOD }),
    ...(PEER_PORT_FLEETING_METHODS.has(method) && { kind: name }),
  };
}

/** The failure of a port method comes as an answer; null when it went well. */
export function failureInside(method: string, answer: unknown): string | null {
  if (method !== 'port.call') return null;
  const { ok, code, error = '' } = answer as PortResult;
  return ok ? null : (code ?? legacyPortErrorCode(error) ?? 'internal');
}

export function auditEntry(
  { method, chatId }: AuditedRequest,
  who: Pick<RemoteControlAuditEntry, 'at' | 'deviceId' | 'deviceName'>,
  code: string | null,
): RemoteControlAuditEntry {
  const failed = code === 'forbidden' ? 'rejected' : 'error';
  return { ...who, method, chatId, result: code === null ? 'ok' : failed, code };
}
