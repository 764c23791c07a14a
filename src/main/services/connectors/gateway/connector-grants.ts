/** The tokens with which an engine may use one connector each through this application. */
import { randomBytes } from 'node:crypto';
import { sameSecret } from '../../../../shared/node/same-secret.ts';
import { forgetSecret, rememberSecret } from '../../log/secrets.ts';

/** Where the engines find the connectors, each under its id. */
export const CONNECTORS_PATH = '/connectors/';
const TOKEN_BYTES = 32;

export class ConnectorGrants {
  /** A connector may have several at once. */
  readonly #connectors = new Map<string, string>();

  issue(connectorId: string): string {
    const token = randomBytes(TOKEN_BYTES).toString('base64url');
    this.#connectors.set(token, connectorId);
    rememberSecret(token, this);
    return token;
  }

  /** The answer takes as long whichever token it is. */
  allows(token: string, connectorId: string): boolean {
    const [match] = [...this.#connectors].filter(([issued]) => sameSecret(token, issued));
    return match?.[1] === connectorId;
  }

  /** Those of one connector, or all. */
  revoke(connectorId?: string): void {
    for (const [token, id] of this.#connectors) {
      if (connectorId !== undefined && id !== connectorId) continue;
      this.#connectors.delete(token);
      forgetSecret(token, this);
    }
  }
}
