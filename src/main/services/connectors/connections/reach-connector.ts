import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import { type Attempt, assertCurrent } from './connector-connection.ts';

export const HTTP_CONNECT_TIMEOUT_MS = 30_000;
export const STDIO_CONNECT_TIMEOUT_MS = 120_000;
export const CATALOG_TOOLS_TIMEOUT_MS = 20_000;
export const IMPORTED_TOOLS_TIMEOUT_MS = 30_000;

/** The transports say the same as their interface, but not to a compiler as strict as ours. */
export type AnyTransport = Transport | { start(): Promise<void>; close(): Promise<void> };

export function open(client: Client, transport: AnyTransport, timeout: number): Promise<void> {
  return client.connect(transport as Transport, { timeout });
}

/** Gives the tools: only a connector that tells them is connected. */
export async function keepConnected(
  attempt: Attempt,
  client: Client,
  timeout: number,
): Promise<readonly Tool[]> {
  const { connection } = attempt;
  assertCurrent(attempt);
  const { tools } = await client.listTools(undefined, { timeout, signal: connection.abort.signal });
  assertCurrent(attempt);
  connection.client = client;
  return tools;
}
