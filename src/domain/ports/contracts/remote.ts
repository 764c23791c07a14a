import type { ElementBox, PageElement } from '../../browser/page-elements.ts';
import type {
  RemoteBrowserAction,
  RemoteBrowserView,
} from '../../browser/remote-browser-schema.ts';
import type { RemoteConnectionInfo } from '../../servers/remote-connections.ts';

export interface RemoteContract {
  list(): readonly RemoteConnectionInfo[];
  /** The browser of the chat's agent, which may be on a server or on another computer. */
  browserView(chatId: string): RemoteBrowserView;
  browserAction(chatId: string, action: RemoteBrowserAction): RemoteBrowserView;
  /** At a point of the view; null where nothing can be picked. */
  browserElement(chatId: string, x: number, y: number): PageElement | null;
  browserElementBox(chatId: string, x: number, y: number): ElementBox | null;
  /** False when the user doesn't want it after all. */
  removeBrowserProfile(chatId: string): boolean;
}
