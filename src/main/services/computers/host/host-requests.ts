/** What a controlling computer may send with each request. Anything else is refused as "invalid". */
import { z } from 'zod';
import {
  ANSWER_MAX,
  MESSAGE_TEXT_MAX,
  QUESTION_GROUPS_MAX,
} from '../../../../domain/chats/message-limits.ts';
import { APPROVAL_CODE_PATTERN } from '../../../../domain/computers/limits.ts';
import type { PeerMethod } from '../../../../domain/computers/peer-methods.ts';
import { peerChatIdSchema } from '../../../../domain/computers/peer-views.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import {
  ATTACH_REGISTERED_BYTES_MAX,
  MESSAGE_ATTACHMENTS_MAX,
} from '../../../../shared/attachments.ts';

const PATH_MAX = 4096;
const CHUNK_TEXT_MAX = 350_000;
const ANSWERS_MAX = 32;
const PORT_METHOD_MAX = 96;
const PORT_ARGUMENTS_MAX = 16;

const requestId = z.uuid();
const chat_id = peerChatIdSchema;
const portId = peerChatIdSchema;
const path = z.string().min(1).max(PATH_MAX);
const plainPath = path.refine(text => !text.includes('\0'));
const text = z.string().trim().max(MESSAGE_TEXT_MAX);
const attachments = z.array(z.string().max(128)).max(MESSAGE_ATTACHMENTS_MAX).default([]);
const otp = z.string().regex(APPROVAL_CODE_PATTERN).exactOptional();
const only = z.literal(true).exactOptional();

const chat = { chat_id };
/** A request that comes again under its id is never carried out twice. */
const change = { request_id: requestId, chat_id };

const HOST_REQUESTS = {
  'host.info': z.strictObject({}),
  'chats.list': z.strictObject({
    include_servers: z.boolean().exactOptional(),
    title_labels: only,
  }),
  'chat.messages': z.strictObject(chat),
  'decisions.list': z.strictObject({}),
  subscribe: z.strictObject({ chat_id: chat_id.nullable() }),
  'receipt.status': z.strictObject({ request_id: requestId }),
  'session.read': z.strictObject({ ...chat, refresh_catalog: z.boolean().exactOptional() }),
  'session.configure': z.strictObject({
    ...change,
    settings: z.unknown(),
    expected: z.unknown(),
    strict_limits: only,
  }),
  'chat.compact': z.strictObject(change),
  'folders.list': z.strictObject({ ...chat, path: plainPath.nullable() }),
  'files.read': z.strictObject({ ...chat, path: plainPath }),
  'task.changes': z.strictObject(chat),
  'task.diff': z.strictObject({ ...chat, folder: path, file: path }),
  'files.find': z.strictObject({ ...chat, root: path, query: z.string().max(200) }),
  'files.attach': z.strictObject({ ...chat, path }),
  'upload.begin': z.strictObject({
    chat_id: chat_id.exactOptional(),
    name: z.string().min(1).max(255),
    size: z.int().min(1).max(ATTACH_REGISTERED_BYTES_MAX),
  }),
  'upload.chunk': z.strictObject({
    chat_id: chat_id.exactOptional(),
    id: requestId,
    offset: z.int().min(0),
    data: z
      .string()
      .max(CHUNK_TEXT_MAX)
      .regex(/^[A-Za-z0-9+/]*={0,2}$/),
  }),
  'upload.finish': z.strictObject({ chat_id: chat_id.exactOptional(), id: requestId }),
  'chat.send': z.strictObject({ ...change, text, attachments, now: z.boolean().default(false) }),
  'chat.create': z.strictObject({ ...change, text: text.min(1), attachments }),
  'chat.stop': z.strictObject(change),
  'chat.revert.preview': z.strictObject({ ...chat, message_id: portId }),
  'chat.revert': z.strictObject({ ...change, message_id: portId }),
  'chat.unrevert': z.strictObject(change),
  'chat.fork': z.strictObject({ ...change, message_id: portId.nullable() }),
  'decision.question': z.strictObject({
    ...change,
    part_id: portId,
    answers: z
      .array(z.array(z.string().max(ANSWER_MAX)).max(ANSWERS_MAX))
      .min(1)
      .max(QUESTION_GROUPS_MAX),
  }),
  'decision.permission': z.strictObject({
    ...change,
    part_id: portId,
    decision: z.enum(['once', 'reject']),
    otp,
  }),
  'port.call': z.strictObject({
    call_id: requestId,
    issued_at: z.int().min(0),
    method: z.string().max(PORT_METHOD_MAX),
    args: z.array(z.unknown()).max(PORT_ARGUMENTS_MAX),
    otp,
    strict_limits: only,
    structured_errors: only,
  }),
  'port.events': z.strictObject({ on: z.boolean() }),
  'port.file': z.strictObject({
    url: z
      .string()
      .max(8192)
      .regex(/^tarn-(?:file|preview):\/\//),
  }),
  'fs.browse': z.strictObject({ path: plainPath.nullable(), files: z.boolean().default(false) }),
} as const satisfies Readonly<Record<PeerMethod, z.ZodType>>;

export type HostRequest<Method extends PeerMethod> = z.infer<(typeof HOST_REQUESTS)[Method]>;

export function parseHostRequest<Method extends PeerMethod>(
  method: Method,
  params: unknown,
): HostRequest<Method> {
  const { success, data } = HOST_REQUESTS[method].safeParse(params ?? {});
  if (!success) throw new RemoteError('invalid');
  return data as HostRequest<Method>;
}
