interface EngineReply<Data> {
  readonly data?: Data | undefined;
  readonly error?: unknown;
  readonly response?: Response | undefined;
}

/**
 * What the engine's client gave; undefined when the engine refused. The client itself never fails:
 * without a response nobody has answered.
 */
export async function engineAnswer<Data>(
  call: PromiseLike<EngineReply<Data>>,
): Promise<Data | undefined> {
  const { data, error, response } = await call;
  if (!response) throw error instanceof Error ? error : new Error('engine unreachable');
  return data;
}
