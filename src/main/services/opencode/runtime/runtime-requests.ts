/** Requests that go to the engine directly: what they ask must not depend on the engine's client. */
import type { EngineRuntime } from './engine-runtime.ts';

export type RuntimeAddress = Pick<EngineRuntime, 'baseUrl' | 'authorization'>;

/** A GET, or a POST of the body. Fails when no answer has come within the time limit. */
function requestRuntime(
  { baseUrl, authorization }: RuntimeAddress,
  route: string,
  directory: string,
  timeoutMs: number,
  post?: { readonly body: unknown },
): Promise<Response> {
  return fetch(`${baseUrl}${route}?directory=${encodeURIComponent(directory)}`, {
    signal: AbortSignal.timeout(timeoutMs),
    headers: {
      Authorization: authorization,
      ...(post && { 'Content-Type': 'application/json' }),
    },
    ...(post && { method: 'POST', body: JSON.stringify(post.body) }),
  });
}

/** The engine's list of requests for leave breaks on one that lacks an optional detail. */
export const UNTOLD = Symbol('requests that the engine is unable to list');

/** What the engine waits for in the directory, unchecked. */
export async function listRuntimeRequests(
  runtime: RuntimeAddress,
  kind: 'question' | 'permission',
  directory: string,
  timeoutMs: number,
): Promise<unknown> {
  const response = await requestRuntime(runtime, `/${kind}`, directory, timeoutMs);
  if (response.ok) return response.json();
  await response.body?.cancel();
  if (response.status === 400) return UNTOLD;
  throw new Error(`the engine does not list its ${kind}s: ${response.status}`);
}

/** Whether the engine took the reply; never fails. */
export async function replyToRuntime(
  runtime: RuntimeAddress,
  route: string,
  directory: string,
  body: unknown,
  timeoutMs: number,
): Promise<boolean> {
  try {
    const response = await requestRuntime(runtime, route, directory, timeoutMs, { body });
    await response.body?.cancel();
    return response.ok;
  } catch {
    return false;
  }
}
