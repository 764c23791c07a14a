/** Which language servers and formatters the engine runs for a folder. */
import type { OpencodeClient } from '@opencode-ai/sdk/v2/client';
import { z } from 'zod';
import type { LanguageToolStatus } from '../../../../domain/language-tools/language-tools.ts';
import { redactSecrets } from '../../log/secrets.ts';

const textUpTo = (length: number) =>
  z
    .string()
    .max(length)
    .transform(text => redactSecrets(text));

const servers = z
  .array(z.object({ id: textUpTo(128), root: textUpTo(4096), status: textUpTo(128) }))
  .max(512);
const formatters = z
  .array(
    z.object({
      name: textUpTo(200),
      enabled: z.boolean(),
      extensions: z.array(textUpTo(64)).max(256),
    }),
  )
  .max(128);

export async function readLanguageToolStatus(
  client: Pick<OpencodeClient, 'lsp' | 'formatter'>,
  directory: string,
): Promise<Omit<LanguageToolStatus, 'languages'>> {
  try {
    const [lsp, formatter] = await Promise.all([
      client.lsp.status({ directory }, { throwOnError: true }),
      client.formatter.status({ directory }, { throwOnError: true }),
    ]);
    return {
      running: true,
      lsp: servers.parse(lsp.data),
      formatters: formatters.parse(formatter.data),
    };
  } catch (error) {
    throw new Error('language-tools-status-unavailable', { cause: error });
  }
}
