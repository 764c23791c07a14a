/** The user's shells that run where the agent of their chat works. */

export interface TerminalTab {
  readonly id: string;
  readonly chatId: string;
  /** The end of what it has printed. */
  readonly backlog: string;
  readonly exited: boolean;
}

export type TerminalEvent =
  | { readonly type: 'data'; readonly id: string; readonly data: string }
  | { readonly type: 'exit'; readonly id: string; readonly code: number | null }
  /** The chat's agent opened it: the user has to see it. */
  | { readonly type: 'opened'; readonly id: string; readonly chatId: string };
