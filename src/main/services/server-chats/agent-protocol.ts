/** What the engines of servers say about sessions. */
import { z } from 'zod';
import { remoteIdSchema } from '../../../shared/remote-input-schema.ts';

/** An earlier version administered servers through a session of its own: no chat of the user's. */
export const LEGACY_ADMIN_SESSION_TITLE = 'Tarn server administration';

/** The title of a chat that a scheduled run has started, until it gets a name. */
export const SCHEDULE_MARKER = /^Verdal schedule run_[0-9a-f]{32}$/;

/** A session of an engine. Its other fields stay with it. */
export const sessionSchema = z.looseObject({
  id: remoteIdSchema,
  /** Of a subagent: the session that started it. */
  parentID: remoteIdSchema.optional(),
  directory: z.string().max(2048),
  title: z.string().max(1000),
  time: z.looseObject({ created: z.number().min(0), updated: z.number().min(0) }),
});
export type ServerSession = z.infer<typeof sessionSchema>;
