import type { RemoteConnectionInfo } from './remote-connections.ts';
import { isTarnCloud, type ServerOwnership } from './server-tasks.ts';

/** What a host calls every server that its user has not named. */
const UNNAMED = /^VPS\b/i;

export type NamedServer = ServerOwnership & Pick<RemoteConnectionInfo, 'name' | 'nameSource'>;

/** As the user reads it everywhere, with the word for a server in their language. */
export function serverNameWith(word: string, server: NamedServer): string {
  if (isTarnCloud(server)) return 'Tarn Cloud';
  const { name, nameSource } = server;
  return nameSource === 'custom' ? name : name.replace(UNNAMED, () => word);
}

/** The same for questions that no window asks. */
export function serverNameIn(language: 'ru' | 'en', server: NamedServer): string {
  return serverNameWith(language === 'ru' ? 'Сервер' : 'Server', server);
}
