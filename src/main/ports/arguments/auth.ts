import type { FamilyParsers } from '../argument-parser.ts';
import { httpsUrl } from '../validators/ipc-validate.ts';

export const AUTH_ARGUMENTS = {
  state: [],
  signIn: [routerUrl],
  cancelSignIn: [],
  reopenBrowser: [],
  signOut: [],
} as const satisfies FamilyParsers<'auth'>;

function routerUrl(value: unknown): string {
  return httpsUrl(value, 'routerUrl');
}
