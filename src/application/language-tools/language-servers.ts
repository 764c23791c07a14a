import type { LanguageServerConsent } from '../../domain/settings/settings-document.ts';

/** A server that waits for the user's word takes the state of what they said since. */
export function languageServerConsentState<
  Server extends { readonly id: string; readonly state: string },
>(server: Server, { allowed, declined }: LanguageServerConsent): Server {
  if (server.state !== 'ask' && server.state !== 'declined') return server;
  const refused = declined.includes(server.id) ? 'declined' : 'ask';
  const state = allowed.includes(server.id) ? 'will-download' : refused;
  return state === server.state ? server : { ...server, state };
}
