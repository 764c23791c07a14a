import type { IncomingMessage } from 'node:http';
import { sameSecret } from '../../src/shared/node/same-secret.ts';
import type { Router } from './front.ts';

export const SERVER_USER = 'opencode';

export interface ServerSecrets {
  readonly password: string;
  /** Authorities that its engines trust beside those of the system. */
  readonly trusted: string | undefined;
}

/** What the server does behind its port. */
export interface ServerKind extends AsyncDisposable {
  readonly route: Router;
  /** The `ServerSecrets` that it was given tell something else from now on. */
  secretsChanged(): Promise<void>;
  /** A project as an upload leaves it, with the files by their paths; gives its id. */
  addProject(name: string, files?: Readonly<Record<string, string>>): Promise<string>;
}

export function isAuthorized({ headers }: IncomingMessage, password: string): boolean {
  return sameSecret(headers.authorization ?? '', authorizationFor(password));
}

export function authorizationFor(password: string): string {
  return `Basic ${Buffer.from(`${SERVER_USER}:${password}`).toString('base64')}`;
}
