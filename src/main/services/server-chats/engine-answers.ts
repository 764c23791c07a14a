/** What the engine of a server answers, told apart by what may have happened there. */
import { VerdalError } from '../../../domain/ports/port-errors.ts';

/** What the engine's client gives: without a response nobody has answered. */
export interface EngineReply<Data> {
  readonly data?: Data | undefined;
  readonly error?: unknown;
  readonly response?: { readonly status: number } | undefined;
}

/** Fails with the code when the engine refuses, and when no whole answer comes. */
export async function answered<Data>(
  call: PromiseLike<EngineReply<Data>>,
  code: string,
): Promise<Data> {
  const { data, error } = await replyTo(call);
  if (error === undefined && data !== undefined) return data;
  throw new VerdalError(code, code, { cause: error });
}

/** The same for what is only done once: a session or message that is missing is no failure. */
export async function replyTo<Data>(
  call: PromiseLike<EngineReply<Data>>,
): Promise<EngineReply<Data>> {
  try {
    return await call;
  } catch (error) {
    // An answer that breaks off.
    return { error };
  }
}

/** Only the engine itself can say that something is gone: a server that is away says nothing. */
export function isMissing({ error, response }: EngineReply<unknown>): boolean {
  return error !== undefined && response?.status === 404;
}
