/** What agents ask the user, in all chats together. */
import type { DecisionRecord } from './chat-records.ts';

export interface Decision {
  readonly id: string;
  readonly chatId: string;
  readonly chatTitle: string;
  readonly folder: string | null;
  readonly kind: 'question' | 'permission';
  readonly askedAt: number;
}

export interface DecisionsSnapshot {
  readonly open: readonly Decision[];
  /** Those that came to their end in the last days, the newest first. */
  readonly records: readonly DecisionRecord[];
}

export const EMPTY_DECISIONS: DecisionsSnapshot = { open: [], records: [] };
