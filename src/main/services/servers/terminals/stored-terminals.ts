/** What is kept of the terminals on servers, so that a later start finds them again. */
import { z } from 'zod';
import { remoteIdSchema } from '../../../../shared/remote-input-schema.ts';
import { readProfileSetting, saveProfileSetting } from '../../store/profile-settings.ts';
import type { Store } from '../../store/store.ts';

const SETTING = 'remotePtys';
export const TERMINALS_MAX = 16;
export const BACKLOG_CHARS = 262_144;

const storedTerminalSchema = z.strictObject({
  id: z.string().regex(/^rpty_[0-9a-f]{24}$/),
  chatId: remoteIdSchema,
  /** By which the engine of the server knows it. */
  ptyId: remoteIdSchema,
  /** Of the place where the chat worked when the terminal was opened, as is the next. */
  generation: z.int().min(1),
  environmentId: remoteIdSchema.nullable().default(null),
  /** How much of its output has come, counted as JavaScript counts letters. */
  cursor: z.int().min(0),
  /** Never kept: it holds whatever was typed and shown. */
  backlog: z.string().max(BACKLOG_CHARS),
  exited: z.boolean(),
});
const storedTerminalsSchema = z.array(storedTerminalSchema).max(TERMINALS_MAX);
export type StoredTerminal = Omit<z.infer<typeof storedTerminalSchema>, 'backlog'>;

/** None where any of them is damaged. */
export function readTerminals(store: Store): readonly StoredTerminal[] {
  const { data = [] } = storedTerminalsSchema.safeParse(readProfileSetting(store, SETTING, []));
  if (data.some(({ backlog }) => backlog !== '')) saveTerminals(store, data);
  return data;
}

export function saveTerminals(store: Store, terminals: readonly StoredTerminal[]): void {
  const rows = terminals.map(
    ({ id, chatId, ptyId, generation, environmentId, cursor, exited }) =>
      ({ id, chatId, ptyId, generation, environmentId, cursor, backlog: '', exited }) as const,
  );
  saveProfileSetting(store, SETTING, rows);
}
