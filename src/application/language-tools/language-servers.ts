/** What the user said about the download of language servers. */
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

type Ids = readonly string[];

export function allowLanguageServers(
  { allowed, declined }: LanguageServerConsent,
  ids: Ids,
): LanguageServerConsent {
  return { allowed: [...new Set([...allowed, ...ids])], declined: without(declined, ids) };
}

export function declineLanguageServers(
  { allowed, declined }: LanguageServerConsent,
  ids: Ids,
): LanguageServerConsent {
  return { allowed: without(allowed, ids), declined: [...new Set([...declined, ...ids])] };
}

/** The user is asked again. */
export function forgetLanguageConsent(
  { allowed, declined }: LanguageServerConsent,
  ids: Ids,
): LanguageServerConsent {
  return { allowed: without(allowed, ids), declined: without(declined, ids) };
}

function without(ids: Ids, removed: Ids): Ids {
  return ids.filter(id => !removed.includes(id));
}
