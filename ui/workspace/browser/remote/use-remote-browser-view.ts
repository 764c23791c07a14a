import { useEffect, useState, useSyncExternalStore } from 'react';
import { RemoteBrowserLink } from '../../../../src/application/browser/remote-browser-link.ts';
import { useApp, useStore } from '../../../app/app-context.tsx';

/** The browser of that chat's agent, followed while `watched`. */
export function useRemoteBrowserView(chatId: string, watched: boolean) {
  const { ports, chats } = useApp();
  const [link] = useState(() => new RemoteBrowserLink(ports.remote, chatId));
  const isKnownToHost = useStore(() => chats.isKnownToHost(chatId));
  const isWatched = watched && isKnownToHost;
  useEffect(() => (isWatched ? link.watch() : undefined), [link, isWatched]);
  return { link, ...useSyncExternalStore(link.subscribe, link.get) };
}
