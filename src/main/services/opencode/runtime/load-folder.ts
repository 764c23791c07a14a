import type { OpencodeClient } from '@opencode-ai/sdk/v2/client';

/**
 * Has the engine load its models and tools for a folder before the first turn there needs them. A
 * turn that is stopped while it loads them leaves them broken: nothing is answered there any more.
 */
export async function loadFolder(
  { config, mcp }: Pick<OpencodeClient, 'config' | 'mcp'>,
  directory: string,
  options: { readonly signal?: AbortSignal } = {},
): Promise<void> {
  await Promise.all([config.providers({ directory }, options), mcp.status({ directory }, options)]);
}
