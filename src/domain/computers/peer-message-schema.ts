/** Reads the messages of a chat that another computer of the account sends. */
import { z } from 'zod';
import { MESSAGE_ATTACHMENTS_MAX } from '../../shared/attachments.ts';
import type { MessageAttachment, MessageRecord } from '../chats/chat-records.ts';
import {
  parseParts,
  peerCount,
  peerId,
  peerLabel,
  peerMark,
  peerPath,
} from './peer-message-parts.ts';

const FEED_MESSAGES_MAX = 5000;
const PARTS_MAX = 5000;
const USER_TEXT_MAX = 1_000_000;
const PREVIEW_MAX = 2_000_000;
const ELEMENT_CHAIN_MAX = 128;
const ELEMENT_PROP_NAME_MAX = 512;

const attachedElement = z.object({
  url: peerPath,
  label: peerLabel,
  tag: peerLabel,
  component: peerLabel.nullable(),
  chain: z.array(peerLabel).max(ELEMENT_CHAIN_MAX),
  selector: peerLabel,
  text: peerLabel,
  props: z.record(z.string().max(ELEMENT_PROP_NAME_MAX), peerLabel),
});

const attachment: z.ZodType<MessageAttachment> = z.object({
  id: peerId,
  name: peerLabel,
  kind: z.enum(['file', 'image']),
  size: peerCount,
  path: peerPath.nullable().exactOptional(),
  preview: z.string().max(PREVIEW_MAX).exactOptional(),
  element: attachedElement.exactOptional(),
});

const turnUsage = z.object({
  inputTokens: peerCount,
  outputTokens: peerCount,
  cost: z.number().nullable(),
  pending: z.boolean(),
});

/** One broken attachment or part costs only itself. */
export const peerMessageSchema: z.ZodType<MessageRecord> = z.discriminatedUnion('role', [
  z.object({
    id: peerId,
    role: z.literal('user'),
    createdAt: z.number().default(0),
    text: z.string().max(USER_TEXT_MAX),
    attachments: z
      .array(z.unknown())
      .default([])
      .transform(values =>
        values
          .slice(0, MESSAGE_ATTACHMENTS_MAX)
          .flatMap(value => attachment.safeParse(value).data ?? []),
      ),
    compaction: z.enum(['auto', 'manual']).exactOptional(),
  }),
  z.object({
    id: peerId,
    role: z.literal('assistant'),
    createdAt: z.number().default(0),
    modelId: peerLabel.default(''),
    parts: z.array(z.unknown()).max(PARTS_MAX).transform(parseParts),
    status: z.enum(['running', 'awaiting', 'done', 'error', 'stopped']).default('done'),
    usage: turnUsage.nullable().default(null),
    error: z.string().nullable().default(null),
    summary: peerMark,
    contextTokens: peerCount.exactOptional(),
    interrupted: peerMark,
  }),
]);

/** `truncated`: older messages were left out. */
export const peerFeedSchema = z.object({
  messages: z.array(peerMessageSchema).max(FEED_MESSAGES_MAX),
  truncated: z.boolean(),
});
