/** What a server asks its engines by itself. */
import type { EngineTarget } from './pass-on.ts';

export class EngineFailure extends Error {
  /** Zero when nothing was answered. */
  readonly status: number;

  constructor(status: number, text: string) {
    super(text);
    this.status = status;
  }
}

export async function askEngine(
  { port, path, authorization = '' }: EngineTarget,
  method = 'GET',
  body?: object,
): Promise<unknown> {
  const answer = await fetch(`http://127.0.0.1:${port}${path}`, {
    method,
    headers: { authorization, 'content-type': 'application/json' },
    ...(body && { body: JSON.stringify(body) }),
  }).catch((error: unknown) => {
    throw new EngineFailure(0, String(error));
  });
  const text = await answer.text();
  if (!answer.ok) throw new EngineFailure(answer.status, text);
  return text === '' ? null : JSON.parse(text);
}
