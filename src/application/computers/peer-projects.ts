import type { PeerChat } from '../../domain/computers/peer-views.ts';

export interface PeerProject {
  readonly name: string;
  readonly updatedAt: number;
  /** Where all of its chats run, if that is one server. */
  readonly server: string | null;
}

/** The projects of another computer, as its chats tell them; the newest first. */
export function peerProjects(chats: readonly PeerChat[]): readonly PeerProject[] {
  const byName = Map.groupBy(chats, ({ project }) => project);
  return [...byName]
    .flatMap(([name, members]) => {
      if (!name) return [];
      const servers = new Set(members.map(({ server }) => server ?? null));
      const [server = null] = servers.size === 1 ? servers : [];
      return { name, updatedAt: Math.max(...members.map(chat => chat.updatedAt)), server };
    })
    .sort((one, other) => other.updatedAt - one.updatedAt);
}
