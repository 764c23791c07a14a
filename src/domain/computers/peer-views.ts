/**
 * What a computer that drives another one knows of it: its chats, its open decisions, the messages
 * of one chat, and what became of the changes that were sent there.
 */
import { z } from 'zod';
import type { ChatTitleLabel, MessageRecord } from '../chats/chat-records.ts';
import { COMPUTER_NAME_MAX } from './devices.ts';
import { PEER_CHAT_TITLE_MAX } from './limits.ts';
import { peerMessageSchema } from './peer-message-schema.ts';

export const PEER_CHATS_MAX = 300;
export const PEER_DECISIONS_MAX = 100;
const ID_MAX = 128;
/** As many as fit into a title behind each other. */
const TITLE_SUFFIXES_MAX = Math.floor(PEER_CHAT_TITLE_MAX / ' (форк)'.length);

const id = z.string().max(ID_MAX);
const title = z.string().max(PEER_CHAT_TITLE_MAX);

/** The ids that an application gives to its chats, messages and attachments. */
export const peerChatIdSchema = z.string().regex(/^[A-Za-z0-9_.:-]{1,128}$/);

const titleLabel: z.ZodType<ChatTitleLabel> = z
  .discriminatedUnion('kind', [
    z.strictObject({ kind: z.literal('untitled') }),
    z.strictObject({
      kind: z.enum(['copy', 'fork']),
      source: title,
      sourceUntitled: z.literal(true).exactOptional(),
      sourceSuffixes: z
        .array(z.enum(['copy', 'fork']))
        .max(TITLE_SUFFIXES_MAX)
        .exactOptional(),
    }),
  ])
  .nullable();

/** A chat on a server of its own: a computer that knows the same server opens it there. */
const serverRef = z.strictObject({
  address: z.string().max(512).startsWith('https://'),
  directory: z.string().min(1).max(4096),
  sessionId: z.string().regex(/^[A-Za-z0-9_-]{1,128}$/),
  modelId: z.string().min(1).max(200).exactOptional(),
});
export type PeerServerRef = z.infer<typeof serverRef>;

const peerChat = z.strictObject({
  id,
  title,
  titleLabel: titleLabel.exactOptional(),
  status: z.enum(['idle', 'running', 'awaiting', 'error', 'done', 'stopped']),
  updatedAt: z.number(),
  /** The name of its project. */
  project: z.string().max(120).nullable(),
  /** How many of its decisions are open. */
  waiting: z.int().min(0),
  /** The name of the server that it runs on. */
  server: z.string().max(100).nullable().exactOptional(),
  serverRef: serverRef.nullable().exactOptional(),
  revertedFrom: id.nullable().exactOptional(),
});
export type PeerChat = z.infer<typeof peerChat>;

const peerDecision = z.strictObject({
  chatId: id,
  chatTitle: title,
  /** The question or permission that waits for an answer. */
  partId: id,
  kind: z.enum(['question', 'permission']),
  summary: z.string().max(500),
  outsideSandbox: z.boolean(),
  askedAt: z.number(),
});
export type PeerDecision = z.infer<typeof peerDecision>;

const chats = z.array(peerChat).max(PEER_CHATS_MAX);
const open = z.array(peerDecision).max(PEER_DECISIONS_MAX);

export const peerChatsSchema = z.strictObject({ chats });
export const peerDecisionsSchema = z.strictObject({ open });

/** What the other computer is and can; later versions add to it. */
export const hostInfoSchema = z.looseObject({
  name: z.string().max(COMPUTER_NAME_MAX),
  platform: z.string().max(16),
  version: z.string().max(40),
  /** What this computer may do there; null: nothing. */
  level: z.enum(['view', 'drive']).nullable(),
  desktop_actions: z.boolean(),
  approval_code: z.boolean().exactOptional(),
  strict_limits: z.boolean().exactOptional(),
  atomic_chat_start: z.boolean().exactOptional(),
  structured_errors: z.boolean().exactOptional(),
});
export type HostInfo = z.infer<typeof hostInfoSchema>;

export interface PeerView {
  readonly deviceId: string;
  readonly chats: readonly PeerChat[];
  readonly decisions: readonly PeerDecision[];
  /** When the lists were read, in milliseconds since the epoch; null: never yet. */
  readonly snapshotAt: number | null;
  readonly level: HostInfo['level'];
  /** Whether actions outside its sandbox may be approved from here. */
  readonly desktopActions: boolean;
  /** It wants an authenticator code with each such approval. */
  readonly approvalCode?: true;
  /** The code of the last failure to read it: the lists are as old as `snapshotAt`. */
  readonly error: string | null;
}

export interface PeerFeed {
  readonly deviceId: string;
  readonly chatId: string;
  readonly messages: readonly MessageRecord[];
  /** Older messages were left out. */
  readonly truncated: boolean;
}

/** A change that was sent to another computer. */
export interface PeerOutcome {
  readonly requestId: string;
  readonly deviceId: string;
  readonly chatId: string;
  readonly method: string;
  /** "unknown": it may have happened, and only the other computer's receipt can tell. */
  readonly state: 'pending' | 'done' | 'rejected' | 'unknown';
  readonly error?: string;
  readonly createdChatId?: string;
}

export const peerReceiptSchema = z.strictObject({
  state: z.enum(['done', 'rejected', 'running', 'not-found']),
  error: z.string().max(64).exactOptional(),
  chat_id: peerChatIdSchema.exactOptional(),
});
export type PeerReceiptStatus = z.infer<typeof peerReceiptSchema>;

/** What a driven computer tells unasked, but for the events of its ports. */
export const hostEventSchema = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('chats'), chats }),
  z.strictObject({ type: z.literal('decisions'), open }),
  z.strictObject({ type: z.literal('message'), chat_id: id, message: peerMessageSchema }),
  z.strictObject({ type: z.literal('stale'), chat_id: id }),
]);
export type HostEvent = z.infer<typeof hostEventSchema>;

/** An event as the other application gives it to its own windows. */
export const hostPortEventSchema = z.strictObject({
  type: z.literal('port'),
  event: z.looseObject({ port: z.string().max(32) }),
});
type HostPortEvent = z.infer<typeof hostPortEventSchema>;

/** What windows are told of the computers that are driven from here. */
export type PeerEvent =
  | { readonly type: 'view'; readonly view: PeerView }
  | { readonly type: 'feed'; readonly feed: PeerFeed }
  | {
      readonly type: 'feed-error';
      readonly deviceId: string;
      readonly chatId: string;
      readonly error: string;
    }
  | {
      readonly type: 'message';
      readonly deviceId: string;
      readonly chatId: string;
      readonly message: MessageRecord;
    }
  | { readonly type: 'outcome'; readonly outcome: PeerOutcome }
  | {
      readonly type: 'port';
      readonly deviceId: string;
      readonly event: HostPortEvent['event'];
    }
  | {
      readonly type: 'port-link';
      readonly deviceId: string;
      readonly connected: boolean;
      readonly error?: string;
    }
  /** Events of that computer were lost: whoever shows it reads its state anew. */
  | { readonly type: 'port-resync'; readonly deviceId: string };
