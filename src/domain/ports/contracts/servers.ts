import type { PreviewServer } from '../../preview-servers/preview-server.ts';

export interface ServersContract {
  list(chatId: string): readonly PreviewServer[];
  start(chatId: string, name: string): PreviewServer;
  stop(chatId: string, name: string): PreviewServer | null;
  /** The newest lines of what the server has printed. */
  logs(chatId: string, name: string, lines?: number): string;
}
