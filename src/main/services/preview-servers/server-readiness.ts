/** Whether a server answers, and whether its port is free. */
import { connect } from 'node:net';
import { isSafeReadyPath } from '../../../domain/preview-servers/launch-config.ts';

const PROBE_MS = 2000;
const CONNECT_MS = 500;

/** Any answer counts, an error page too: the server is there. */
export async function httpAnswers(url: string, signal: AbortSignal): Promise<boolean> {
  try {
    const { body } = await fetch(url, {
      redirect: 'manual',
      signal: AbortSignal.any([signal, AbortSignal.timeout(PROBE_MS)]),
    });
    await body?.cancel().catch(() => {});
    return true;
  } catch {
    return false;
  }
}

/** Null when the path would lead to another server. */
export function probeUrl(serverUrl: string, readyPath: string): string | null {
  const { origin } = new URL(serverUrl);
  const url = URL.parse(origin + readyPath);
  return isSafeReadyPath(readyPath) && url?.origin === origin ? url.href : null;
}

/** Whether something on this computer already serves the port, to one of the two kinds of addresses. */
export async function loopbackPortBusy(port: number): Promise<boolean> {
  const answers = await Promise.all(['127.0.0.1', '::1'].map(host => accepts(host, port)));
  return answers.includes(true);
}

function accepts(host: string, port: number): Promise<boolean> {
  const socket = connect({ host, port, timeout: CONNECT_MS });
  return new Promise<boolean>(resolve => {
    socket.once('connect', () => resolve(true));
    socket.once('timeout', () => resolve(false));
    socket.once('error', () => resolve(false));
  }).finally(() => socket.destroy());
}
