/**
 * What is kept of chats on servers, so that a restart neither repeats nor loses what a server was
 * asked to do. Records are values: a change puts a new record in the place of the old one.
 */
import { z } from 'zod';
import { MESSAGE_TEXT_MAX } from '../../../domain/chats/message-limits.ts';
import { remoteDirectorySchema, remoteIdSchema } from '../../../shared/remote-input-schema.ts';

/** Base64 of the largest attachments that one message may carry. */
const FILE_URL_MAX = 28 * 1024 * 1024;

const time = z.number().min(0);
const digest = z.string().regex(/^[0-9a-f]{64}$/);

/** Binds a chat to a session of the engine on a server. */
export const remoteBindingSchema = z
  .strictObject({
    chatId: remoteIdSchema,
    connectionId: remoteIdSchema,
    sessionId: remoteIdSchema,
    directory: remoteDirectorySchema,
    /** Null on a server that is connected directly. */
    environmentId: remoteIdSchema.nullable(),
    generation: z.int().min(1),
    taskScopeId: remoteIdSchema.exactOptional(),
  })
  .readonly();
export type RemoteBinding = z.infer<typeof remoteBindingSchema>;

const promptPartSchema = z
  .discriminatedUnion('type', [
    z.strictObject({
      type: z.literal('agent'),
      name: z.string().max(128),
      source: z.strictObject({
        value: z.string().max(200),
        start: z.int().min(0),
        end: z.int().min(0),
      }),
    }),
    z.strictObject({
      type: z.literal('text'),
      text: z.string().max(MESSAGE_TEXT_MAX),
      synthetic: z.literal(true).exactOptional(),
    }),
    z.strictObject({
      type: z.literal('file'),
      mime: z.string().max(200),
      filename: z.string().max(512),
      url: z.string().startsWith('data:').max(FILE_URL_MAX),
    }),
  ])
  .readonly();
export type ServerPromptPart = z.infer<typeof promptPartSchema>;

/** Why a message was never sent that its user, or the end of the application, stopped. */
export const STOPPED_BEFORE = 'stopped-before-sending';

export const PROMPT_PARTS_MAX = 64;

/** A message that waits until its project is free on the server. */
export const waitingPromptSchema = z
  .strictObject({
    messageId: z.string().regex(/^msg_[0-9a-f]{24}$/),
    parts: z.array(promptPartSchema).min(1).max(PROMPT_PARTS_MAX).readonly(),
    createdAt: time,
    /** Why it will never be sent: the message stays in the chat with this reason. */
    failed: z.string().max(200).exactOptional(),
  })
  .readonly();
export type WaitingPrompt = z.infer<typeof waitingPromptSchema>;

/** The chat keeps the message with the reason. What it says of the files stands in its texts. */
export function unsentPrompt(prompt: WaitingPrompt, failed: string): WaitingPrompt {
  return { ...prompt, parts: prompt.parts.filter(({ type }) => type !== 'file'), failed };
}

/** Keeps other tasks out of the project while the turn works in it. */
const leaseSchema = z
  .strictObject({
    directory: z.string().max(4096),
    ownerId: remoteIdSchema,
    sessionId: remoteIdSchema,
    messageId: remoteIdSchema,
    generation: z.int().min(1),
  })
  .readonly();
export type ProjectLease = z.infer<typeof leaseSchema>;

/** The last copy of local files that was made for the settings of a chat. */
const copySchema = z.strictObject({ requestId: remoteIdSchema, fingerprint: digest }).readonly();
export type InputCopy = z.infer<typeof copySchema>;

/** A message that was given to a server, until the server shows what became of it. */
const deliverySchema = z
  .object({
    messageId: remoteIdSchema,
    digest,
    createdAt: time,
    state: z.enum(['intent', 'accepted', 'unknown', 'running']),
  })
  .readonly();
export type Delivery = z.infer<typeof deliverySchema>;

const createSchema = z
  .strictObject({
    connectionId: remoteIdSchema.exactOptional(),
    requestId: remoteIdSchema,
    /** Known once the server has allocated it. */
    environmentId: remoteIdSchema.exactOptional(),
  })
  .readonly();
export type CreateIntent = z.infer<typeof createSchema>;

const resumeFields = {
  connectionId: remoteIdSchema.exactOptional(),
  requestId: remoteIdSchema,
  sourceEnvironmentId: remoteIdSchema,
  /** Known once the server has allocated it. */
  destinationId: remoteIdSchema.exactOptional(),
};
const resumeSchema = z.strictObject(resumeFields).readonly();
export type ResumeIntent = z.infer<typeof resumeSchema>;

const forkSchema = z
  .strictObject({
    ...resumeFields,
    phase: z.enum(['preparing', 'forking', 'unknown', 'forked']),
    /** Of the fork, once there is one. */
    sessionId: remoteIdSchema.exactOptional(),
  })
  .readonly();
export type ForkIntent = z.infer<typeof forkSchema>;

/** The records of each settings key, and how many of them are read back at most. */
export const JOURNAL_RECORDS = {
  /** Few of them wait; those that were refused stay, however many there are. */
  remoteProjectQueue: { schema: waitingPromptSchema, max: 100_000 },
  remoteProjectLeases: { schema: leaseSchema, max: 100_000 },
  remoteInputCopies: { schema: copySchema, max: 100_000 },
  remoteDeliveries: { schema: deliverySchema, max: 100_000 },
  remoteCreateIntents: { schema: createSchema, max: 100_000 },
  remoteResumeIntents: { schema: resumeSchema, max: 100_000 },
  remoteForkIntents: { schema: forkSchema, max: 100_000 },
  remoteCloudActionScopes: { schema: remoteIdSchema, max: 100_000 },
  remoteDetachedChats: { schema: remoteIdSchema, max: 100_000 },
  remoteDeletesPending: { schema: time, max: 10_000 },
} as const;
