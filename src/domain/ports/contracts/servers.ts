export interface ServersContract {
  logs(chatId: string, name: string, lines: number): unknown;
}
