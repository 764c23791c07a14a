/** A message that waits until the computer it is for can be reached. */
import { z } from 'zod';
import { MESSAGE_TEXT_MAX } from '../chats/message-limits.ts';
import { PEER_DEVICE_ID_PATTERN } from './devices.ts';
import { peerChatIdSchema } from './peer-views.ts';

export const deferredMessageSchema = z.strictObject({
  /** Also names the request that sends it, so that the other computer's receipt tells its fate. */
  id: z.uuid(),
  deviceId: z.string().regex(PEER_DEVICE_ID_PATTERN),
  chatId: peerChatIdSchema,
  text: z.string().min(1).max(MESSAGE_TEXT_MAX),
  createdAt: z.number(),
  expiresAt: z.number(),
});
export type DeferredMessage = Readonly<z.infer<typeof deferredMessageSchema>>;
