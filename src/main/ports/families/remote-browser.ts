/**
 * What a window sees of a browser that it can't show itself: that of an agent on a server, or that of
 * this computer's agents, watched from another one.
 */
import {
  readElementBox,
  readPageElement,
  scaledRect,
} from '../../services/agent-browser/read-page-element.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { chatRoutes } from './file-routes.ts';

type Handlers = PortHandlers<'remote'>;
export type RemoteBrowserMethods = {
  readonly [Method in keyof Handlers as Extract<
    Method,
    `remote.browser${string}` | 'remote.removeBrowserProfile'
  >]: Handlers[Method];
};

export function remoteBrowserMethods(
  services: Pick<PortContext, 'gates' | 'agentBrowser' | 'servers' | 'store'>,
): RemoteBrowserMethods {
  const { gates, agentBrowser, servers } = services;
  const byChat = chatRoutes(services);
  return {
    'remote.browserView': byChat(
      async chatId => (await agentBrowser.load()).framed.view(gates.knownChat(chatId)),
      async chatId => {
        const { browser, target } = await onServer(chatId);
        return browser.view(target);
      },
    ),
    'remote.browserAction': async (chatId, action) =>
      byChat(
        async id => (await agentBrowser.load()).framed.act(gates.knownChat(id), action),
        async id => {
          const { browser, target } = await onServer(id);
          return browser.action(target, action);
        },
      )(chatId),
    'remote.browserElement': async (chatId, ...point) =>
      byChat(
        async id => {
          const { annotation, target, x, y, scale } = await placeOf(id, ...point);
          const element = await annotation.inspect(target, x, y);
          return element && scaledRect(element, scale);
        },
        async id => {
          const { browser, target } = await onServer(id);
          const { element, url } = await browser.inspect(target, ...point, false);
          return readPageElement(element, url);
        },
      )(chatId),
    'remote.browserElementBox': async (chatId, ...point) =>
      byChat(
        async id => {
          const { annotation, target, x, y, scale } = await placeOf(id, ...point);
          const box = await annotation.box(target, x, y);
          return box && scaledRect(box, scale);
        },
        async id => {
          const { browser, target } = await onServer(id);
          const { element, url } = await browser.inspect(target, ...point, true);
          return readElementBox(element, url);
        },
      )(chatId),
    async 'remote.removeBrowserProfile'(chatId) {
      const { accountServerActions, remoteAgent } = await servers.load();
      const { connectionId, directory } = remoteAgent.authority.binding(chatId);
      return accountServerActions.removeBrowserProfile(connectionId, directory);
    },
  };

  async function onServer(chatId: string) {
    const { remoteBrowser, remoteAgent } = await servers.load();
    return { browser: remoteBrowser, target: remoteAgent.authority.binding(chatId) };
  }

  /** Where a point of the last picture lies on the page, which may be larger. */
  async function placeOf(chatId: string, x: number, y: number) {
    const { framed, annotation } = await agentBrowser.load();
    const target = { kind: 'agent', chatId: gates.knownChat(chatId) } as const;
    return { annotation, target, ...framed.pointOf(chatId, x, y), scale: framed.scaleOf(chatId) };
  }
}
