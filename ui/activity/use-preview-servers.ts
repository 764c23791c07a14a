import { useEffect, useState } from 'react';
import { chatTarget } from '../../src/application/tasks/task-places.ts';
import type { PreviewServer } from '../../src/domain/preview-servers/preview-server.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { setVisibleInterval } from '../app/visible-interval.ts';

/** A computer elsewhere doesn't tell of its servers: they are asked for. */
const REMOTE_LIST_MS = 4000;
const NO_SERVERS: readonly PreviewServer[] = [];

interface KnownServers {
  readonly chatId: string;
  readonly connectionId: string | null;
  readonly servers: readonly PreviewServer[];
}

/** The servers that show the chat's work, by name; those that have ended too. */
export function usePreviewServers(chatId: string): readonly PreviewServer[] {
  const { ports, chats } = useApp();
  const isKnownToHost = useStore(() => chats.isKnownToHost(chatId));
  const connectionId = useStore(state => {
    const target = chatTarget(state.chats, chatId);
    return target?.kind === 'remote' ? target.connectionId : null;
  });
  const [known, setKnown] = useState<KnownServers>();

  useEffect(() => {
    if (!isKnownToHost) return;
    /** By name, those that were told of while the list was on its way: they are newer. */
    let told: Map<string, PreviewServer> | undefined;
    let isGone = false;
    const show = (change: (servers: readonly PreviewServer[]) => readonly PreviewServer[]) =>
      setKnown(before => {
        const isSame = before?.chatId === chatId && before.connectionId === connectionId;
        const servers = change(isSame ? before.servers : NO_SERVERS);
        return { chatId, connectionId, servers: servers.toSorted(byName) };
      });

    const unsubscribe = ports.servers.subscribe(server => {
      if (server.chatId !== chatId) return;
      told?.set(server.name, server);
      show(servers => [...without(servers, [server]), server]);
    });
    const list = async () => {
      if (told) return;
      told = new Map();
      try {
        const listed = await ports.servers.list(chatId);
        const newer = [...told.values()];
        if (!isGone) show(() => [...without(listed, newer), ...newer]);
      } catch {
        // What is shown stays: the list is no more than a refreshment.
      } finally {
        told = undefined;
      }
    };
    void list();
    const stopListing =
      connectionId === null ? undefined : setVisibleInterval(() => void list(), REMOTE_LIST_MS);
    return () => {
      isGone = true;
      unsubscribe();
      stopListing?.();
    };
  }, [ports, chatId, connectionId, isKnownToHost]);

  const isCurrent = known?.chatId === chatId && known.connectionId === connectionId;
  return isKnownToHost && isCurrent ? known.servers : NO_SERVERS;
}

function without(servers: readonly PreviewServer[], others: readonly PreviewServer[]) {
  const names = new Set(others.map(({ name }) => name));
  return servers.filter(({ name }) => !names.has(name));
}

function byName(one: PreviewServer, other: PreviewServer): number {
  return one.name.localeCompare(other.name);
}
