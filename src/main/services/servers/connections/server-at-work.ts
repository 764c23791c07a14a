import { isRecord } from '../../../../shared/unknown-values.ts';
import type { RemoteClients } from './remote-clients.ts';

/** Whatever is at work was written to within this time. */
const RECENT_MS = 24 * 3_600_000;
const SESSIONS_MAX = 1000;

/** Whether the engine works on anything, in whatever directory. Each tells only of its own sessions. */
export async function isServerAtWork(
  engine: Pick<RemoteClients, 'fetch' | 'baseUrl'>,
): Promise<boolean> {
  const recent = `start=${Date.now() - RECENT_MS}&limit=${SESSIONS_MAX}`;
  const told = await ask(engine, `/experimental/session?${recent}`);
  if (!Array.isArray(told)) throw new Error('the engine tells no sessions');
  for (const directory of new Set(told.filter(isRecord).map(session => session.directory))) {
    if (typeof directory !== 'string') continue;
    const status = await ask(engine, `/session/status?${new URLSearchParams({ directory })}`);
    const states = isRecord(status) ? Object.values(status) : [];
    if (states.some(state => isRecord(state) && state.type !== 'idle')) return true;
  }
  return false;
}

/** Null where the engine refuses: in a directory where it can't work, nothing is at work. */
async function ask({ fetch, baseUrl }: Pick<RemoteClients, 'fetch' | 'baseUrl'>, path: string) {
  const answer = await fetch(baseUrl + path);
  const text = await answer.text();
  const told: unknown = answer.ok ? JSON.parse(text) : null;
  return told;
}
