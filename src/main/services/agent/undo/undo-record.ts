/** What was taken back in a chat, so that it can be brought back, and finished after a sudden end. */
import { z } from 'zod';
import type { FileMove } from '../../snapshots/snapshots.ts';
import type { Store } from '../../store/store.ts';

const PREFIX = 'snapshotRedo:';

const fileMove = z.object({
  folder: z.string(),
  files: z.array(z.string()),
  wanted: z.string(),
  kept: z.string(),
});

export interface UndoRecord {
  /** The files of each undo, the latest last: one may go further back than the one before it. */
  readonly steps: readonly (readonly FileMove[])[];
  /** Begun and not finished: the last undo, or the redo of all of them. */
  readonly underWay: 'undo' | 'redo' | null;
  /** The request before which the chat is now. */
  readonly messageId: string;
}

const undoRecord: z.ZodType<UndoRecord> = z.object({
  steps: z.array(z.array(fileMove)),
  underWay: z.enum(['undo', 'redo']).nullable(),
  messageId: z.string(),
});

type Settings = Pick<Store, 'getSetting' | 'setSetting' | 'deleteSetting' | 'settingKeys'>;

export function readUndo(store: Settings, chatId: string): UndoRecord | null {
  return undoRecord.safeParse(store.getSetting(PREFIX + chatId, null)).data ?? null;
}

export function writeUndo(store: Settings, chatId: string, record: UndoRecord): void {
  store.setSetting(PREFIX + chatId, record);
}

export function forgetUndo(store: Settings, chatId: string): void {
  store.deleteSetting(PREFIX + chatId);
}

/** The chats whose files were on their way when the application ended. */
export function interruptedUndos(store: Settings): readonly string[] {
  const chatIds = store.settingKeys(PREFIX).map(key => key.slice(PREFIX.length));
  return chatIds.filter(chatId => readUndo(store, chatId)?.underWay);
}
