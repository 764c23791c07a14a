import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';

/** The one connection of a connector, from the attempt to make it until it is dropped. */
export interface ConnectorConnection {
  /** Ends every request that the connection makes. */
  readonly abort: AbortController;
  /** The user asked for it: a browser may open. */
  readonly interactive: boolean;
  /** Once it is established. */
  client?: Client;
  /** The attempt under way; it gives the number of the connector's tools. */
  pending?: Promise<number>;
  /** While an attempt runs: ends what it waits for. */
  cancel?: () => Promise<void>;
}

/** What one attempt may still do: the connector may be dropped or connected anew at any moment. */
export interface Attempt {
  readonly id: string;
  readonly connection: ConnectorConnection;
  readonly isCurrent: () => boolean;
}

export function assertCurrent({ isCurrent }: Pick<Attempt, 'isCurrent'>, cause?: unknown): void {
  if (!isCurrent()) throw cancelled(cause);
}

export function cancelled(cause?: unknown): VerdalError {
  const code = 'connector-connect-cancelled';
  return new VerdalError(code, code, cause === undefined ? undefined : { cause });
}
