/** Calls of managed servers: what runs on them, and what it may use. */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { SavedServers } from './saved-servers.ts';
import type { ServerAccess } from './server-access.ts';

const CALL_MS = 120_000;
/** Reasons of the server that callers tell apart. */
const MANAGEMENT_CODES: readonly unknown[] = [
  'tool-approval-authority-not-isolated',
  'delivery-not-started-environment-retired',
  'queue-removal-expired',
  'outbox-full',
  'schedule-handoff-removed',
  'job-revision-conflict',
  'job-running-or-revision-conflict',
];

const ID = '[A-Za-z0-9_-]{1,64}';
const CONTROL_ROUTE = new RegExp(
  `^/v1/(?:${[
    'cloud/(?:images|quote|regions|profiles|status|storage)',
    'cloud/storage/[0-9a-f]{64}/(?:download|restore|tombstone)',
    `jobs(?:/${ID}(?:/(?:activate|run|renew-authority))?)?`,
    'job-runs',
    `environments/${ID}/outbox(?:/${ID})?`,
  ].join('|')})$`,
);
const UNDO_ROUTE = new RegExp(`^/v1/environments/${ID}/outbox/(?!control$)${ID}$`);
const METHODS = ['GET', 'POST', 'PATCH', 'DELETE'];
const PLACEHOLDER = 'https://server.invalid';

export class ServerManagement {
  readonly #saved: SavedServers;
  readonly #access: ServerAccess;

  constructor(saved: SavedServers, access: ServerAccess) {
    this.#saved = saved;
    this.#access = access;
  }

  async call(id: string, suffix: string, init: RequestInit = {}): Promise<unknown> {
    const { kind, status } = this.#saved.get(id).metadata;
    if (kind === 'opencode' || status !== 'connected') {
      throw new VerdalError('remote-management-unavailable');
    }
    const { baseUrl, fetch } = await this.#access.scope({ connectionId: id });
    const headers = new Headers(init.headers);
    if (!headers.has('content-type')) headers.set('content-type', 'application/json');
    const signal = AbortSignal.timeout(CALL_MS);
    const answer = await fetch(baseUrl + suffix, { ...init, headers, signal });
    if (!answer.ok) throw new VerdalError(await refusalOf(answer));
    return answer.json();
  }

  /** The same for callers that may ask for a few paths only. */
  async requestControl(id: string, suffix: string, init: RequestInit = {}): Promise<unknown> {
    if (!isControlRoute(suffix, init.method ?? 'GET')) {
      throw new VerdalError('remote-control-route-refused');
    }
    return this.call(id, suffix, init);
  }
}

function isControlRoute(suffix: string, method: string): boolean {
  const url = URL.parse(suffix, PLACEHOLDER);
  // What reads otherwise as an address than as a text could lead elsewhere once it is appended.
  if (url?.origin !== PLACEHOLDER || url.pathname + url.search !== suffix) return false;
  if (!METHODS.includes(method) || !CONTROL_ROUTE.test(url.pathname)) return false;
  if (method === 'PATCH' && url.search === '?undo=1') return UNDO_ROUTE.test(url.pathname);
  return [...url.searchParams].every(
    ([key, value]) => key === 'sessionId' && new RegExp(`^${ID}$`).test(value),
  );
}

async function refusalOf(answer: Response): Promise<string> {
  const told: unknown = await answer.json().catch(() => undefined);
  if (isRecord(told) && MANAGEMENT_CODES.includes(told.error)) return String(told.error);
  const isBusy = answer.status === 503 || answer.status === 429;
  return isBusy ? 'remote-management-busy' : 'remote-management-operation-refused';
}
