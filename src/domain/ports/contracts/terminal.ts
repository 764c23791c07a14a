import type { TerminalTab } from '../../terminals/terminal-tab.ts';

export interface TerminalContract {
  list(chatId: string): readonly TerminalTab[];
  open(chatId: string, cols: number, rows: number): TerminalTab;
  write(id: string, data: string): void;
  resize(id: string, cols: number, rows: number): void;
  close(id: string): void;
}
