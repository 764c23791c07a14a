/** How a started engine tells where it listens, and how we see that it serves us and only us. */
import { randomBytes } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';

const PROBE_TIMEOUT_MS = 4000;
const POLL_PAUSE_MS = 250;
const ENDING_MS = 1000;
const LISTENING = /listening on https?:\/\/[^\s:]+:(\d{2,5})(?=[\s/]|$)/;

/** Null for a line that tells no port. */
export function toldPort(line: string): number | null {
  const port = LISTENING.exec(line)?.[1];
  return port === undefined ? null : Number(port);
}

export interface EngineProbe {
  readonly baseUrl: string;
  readonly request: typeof fetch;
  /** Ends every wait. */
  readonly lifetime: AbortSignal;
}

/** Whether the engine got healthy within the time. Fails when its lifetime ends before. */
export async function becomesHealthy(
  engine: EngineProbe,
  authorization: string,
  timeoutMs: number,
): Promise<boolean> {
  const deadline = performance.now() + timeoutMs;
  const timeLeft = () => Math.ceil(deadline - performance.now());
  while (timeLeft() > 0) {
    const status = await healthStatus(engine, authorization, timeLeft());
    engine.lifetime.throwIfAborted();
    if (status !== null && status >= 200 && status < 300) return true;
    await rest(engine, Math.min(POLL_PAUSE_MS, Math.max(timeLeft(), 0)));
    engine.lifetime.throwIfAborted();
  }
  return false;
}

/** A server that lets any password in is another one than ours. */
export async function acceptsAnyPassword(engine: EngineProbe): Promise<boolean> {
  const stranger = basicAuth(randomBytes(16).toString('hex'));
  const status = await healthStatus(engine, stranger, PROBE_TIMEOUT_MS);
  // An engine that ends breaks off its answers first: its end is told a little later.
  if (status === null) await rest(engine, ENDING_MS);
  engine.lifetime.throwIfAborted();
  return status !== null && status !== 401 && status !== 403;
}

async function rest({ lifetime }: EngineProbe, time: number): Promise<void> {
  await pause(time, undefined, { signal: lifetime }).catch(() => {});
}

/** Null without an answer. */
async function healthStatus(
  { baseUrl, request, lifetime }: EngineProbe,
  authorization: string,
  timeLeft: number,
): Promise<number | null> {
  const limit = AbortSignal.timeout(Math.min(PROBE_TIMEOUT_MS, timeLeft));
  try {
    const { status, body } = await request(`${baseUrl}/global/health`, {
      headers: { Authorization: authorization },
      signal: AbortSignal.any([lifetime, limit]),
    });
    await body?.cancel();
    return status;
  } catch {
    return null;
  }
}

/** The value of the header with which the engine knows its master. */
export function basicAuth(password: string): string {
  return `Basic ${Buffer.from(`opencode:${password}`).toString('base64')}`;
}
