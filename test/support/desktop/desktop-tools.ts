/** The agents' tools for the desktop, on a display of a test, without an agent and its engine. */
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { createLinuxBackend } from '../../../src/main/services/host-bridge/backends/linux/linux-backend.ts';
import { startHostBridge } from '../../../src/main/services/host-bridge/bridge-server.ts';
import type { DesktopOptions } from '../../../src/main/services/host-bridge/host-bridge.ts';

export interface DesktopAnswer {
  readonly text: string;
  readonly failed: boolean;
  /** A PNG. */
  readonly image: Buffer | undefined;
}

/** Everything is allowed until an option says otherwise. Each chat has a session of its own. */
export async function startDesktopTools(display: string, options: Partial<DesktopOptions> = {}) {
  const log: string[] = [];
  const bridge = await startHostBridge({
    log: line => void log.push(line),
    desktop: {
      backend: createLinuxBackend({ env: { DISPLAY: display } }),
      approve: async () => ({ decision: 'allow' }),
      language: () => 'en',
      ownProcesses: async () => [process.pid],
      ...options,
    },
  });
  return {
    bridge,
    log,
    async connect(chat = 'chat') {
      const headers = { authorization: `Bearer ${bridge.issueSessionToken(chat)}` };
      const url = new URL(bridge.url);
      const transport = new StreamableHTTPClientTransport(url, { requestInit: { headers } });
      const client = new Client({ name: 'engine', version: '1' });
      await client.connect(transport as Transport);
      return async (name: string, input = {}): Promise<DesktopAnswer> => {
        const answer = (await client.callTool({ name, arguments: input })) as CallToolResult;
        const texts = answer.content.flatMap(part => (part.type === 'text' ? [part.text] : []));
        const [image] = answer.content.flatMap(part =>
          part.type === 'image' ? [Buffer.from(part.data, 'base64')] : [],
        );
        return { text: texts.join('\n'), failed: answer.isError === true, image };
      };
    },
    [Symbol.asyncDispose]: () => bridge.close(),
  };
}
