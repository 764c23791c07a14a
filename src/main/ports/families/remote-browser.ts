/** What a window sees of a browser that it can't show itself: for now that of this computer's agents. */
import { scaledRect } from '../../services/agent-browser/read-page-element.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

type Handlers = PortHandlers<'remote'>;
export type RemoteBrowserMethods = {
  readonly [Method in keyof Handlers as Extract<
    Method,
    `remote.browser${string}`
  >]: Handlers[Method];
};

export function remoteBrowserMethods({
  gates,
  agentBrowser,
}: Pick<PortContext, 'gates' | 'agentBrowser'>): RemoteBrowserMethods {
  return {
    async 'remote.browserView'(chatId) {
      return (await agentBrowser.load()).framed.view(gates.knownChat(chatId));
    },
    async 'remote.browserAction'(chatId, action) {
      return (await agentBrowser.load()).framed.act(gates.knownChat(chatId), action);
    },
    async 'remote.browserElement'(...point) {
      const { annotation, target, x, y, scale } = await placeOf(...point);
      const element = await annotation.inspect(target, x, y);
      return element && scaledRect(element, scale);
    },
    async 'remote.browserElementBox'(...point) {
      const { annotation, target, x, y, scale } = await placeOf(...point);
      const box = await annotation.box(target, x, y);
      return box && scaledRect(box, scale);
    },
  };

  /** Where a point of the last picture lies on the page, which may be larger. */
  async function placeOf(chatId: string, x: number, y: number) {
    const { framed, annotation } = await agentBrowser.load();
    const target = { kind: 'agent', chatId: gates.knownChat(chatId) } as const;
    return { annotation, target, ...framed.pointOf(chatId, x, y), scale: framed.scaleOf(chatId) };
  }
}
