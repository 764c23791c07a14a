import { fileURLToPath } from 'node:url';
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';

const ATTEMPTS = 3;
const ATTEMPT_MS = 1000;
const WINDOWS_PLACE = /^file:\/\/\/[a-z]:/i;

/**
 * Where the agents work that use this tool server. An engine has a connection of its own for each of
 * its folders, and tells the folder when it is asked for the protocol's roots.
 */
export async function engineFolder({ server }: McpServer): Promise<string> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      const { roots } = await server.listRoots(undefined, { timeout: ATTEMPT_MS });
      return folderOfRoots(roots);
    } catch (error) {
      // The question is lost while the engine opens its stream for them anew.
      if (attempt === ATTEMPTS) throw error;
    }
  }
}

export function folderOfRoots([root]: readonly { readonly uri: string }[]): string {
  if (!root) throw new Error('the engine tells no folder');
  // Engines in a guest have paths of another system than this computer.
  return fileURLToPath(root.uri, { windows: WINDOWS_PLACE.test(root.uri) });
}
