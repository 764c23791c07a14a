/**
 * What we read of the engine's sessions: only these fields are relied on and checked. Whatever else
 * the engine sends stays with the records.
 */
import { z } from 'zod';
import { isRecord, ownValue } from '../../../shared/unknown-values.ts';

const time = z.number();
const text = z.string();

const messageHeader = {
  id: text,
  sessionID: text,
  time: z.looseObject({ created: time, completed: time.optional() }),
};

const tokens = z.looseObject({
  input: time,
  output: time,
  reasoning: time,
  cache: z.looseObject({ read: time, write: time }),
});

export const feedMessage = z.discriminatedUnion('role', [
  z.looseObject({ ...messageHeader, role: z.literal('user') }),
  z.looseObject({
    ...messageHeader,
    role: z.literal('assistant'),
    tokens,
    /** Requests for leave name files relative to this root. */
    path: z.looseObject({ root: text, cwd: text.optional() }).optional().catch(undefined),
  }),
]);

export type EngineMessage = z.infer<typeof feedMessage>;
export type EngineUserMessage = Extract<EngineMessage, { role: 'user' }>;
export type EngineAssistantMessage = Extract<EngineMessage, { role: 'assistant' }>;

const header = { id: text, sessionID: text, messageID: text };

const toolState = z.discriminatedUnion('status', [
  z.looseObject({ status: z.literal('pending') }),
  z.looseObject({
    status: z.literal('running'),
    title: text.optional(),
    time: z.looseObject({ start: time }),
  }),
  z.looseObject({
    status: z.literal('completed'),
    title: text.optional(),
    time: z.looseObject({ start: time, end: time }),
    attachments: z.array(z.looseObject({ mime: text, url: text })).optional(),
  }),
  z.looseObject({
    status: z.literal('error'),
    error: text,
    time: z.looseObject({ start: time, end: time }),
  }),
]);

/** What a part needs beyond its header, by its type. */
const partBodies = {
  text: z.looseObject({ ...header, type: z.literal('text'), text }),
  reasoning: z.looseObject({ ...header, type: z.literal('reasoning'), text }),
  file: z.looseObject({
    ...header,
    type: z.literal('file'),
    mime: text,
    filename: text.optional(),
  }),
  patch: z.looseObject({ ...header, type: z.literal('patch'), files: z.array(text) }),
  tool: z.looseObject({
    ...header,
    type: z.literal('tool'),
    tool: text,
    callID: text,
    state: toolState,
  }),
};

/** All that marks between the steps of an answer have. A type that we don't know reads like one. */
const partHeader = z.looseObject({
  ...header,
  type: text.transform(type => type as 'compaction' | 'step-start' | 'step-finish' | 'snapshot'),
});

type PartBodies = typeof partBodies;
export type EngineTextPart = z.infer<PartBodies['text' | 'reasoning']>;
export type EngineFilePart = z.infer<PartBodies['file']>;
export type EnginePatchPart = z.infer<PartBodies['patch']>;
export type EngineToolPart = z.infer<PartBodies['tool']>;
export type EnginePart = z.infer<PartBodies[keyof PartBodies]> | z.infer<typeof partHeader>;

/** Fails when the value is no part of a message. */
export function enginePart(value: unknown): EnginePart {
  const { data: part, error } = partHeader.safeParse(value);
  if (!part) throw new Error('incomplete part header', { cause: error });
  const body = ownValue<z.ZodType<EnginePart>>(partBodies, part.type)?.safeParse(value);
  if (body?.error) throw new Error('incomplete part body', { cause: body.error });
  return body?.data ?? part;
}

/** What the agent gave to the tool. It is still being written while the call is pending. */
export function toolInput({ state }: EngineToolPart): Readonly<Record<string, unknown>> {
  return state.status !== 'pending' && isRecord(state.input) ? state.input : {};
}

/** What the tool tells of its work beside its output. */
export function toolMetadata({ state }: EngineToolPart): Readonly<Record<string, unknown>> {
  return state.status !== 'pending' && isRecord(state.metadata) ? state.metadata : {};
}

const patterns = z.union([text, z.array(text)]);

/** A request for leave, in the forms in which engines have sent it. */
export const permissionRequest = z
  .looseObject({
    id: text.min(1),
    sessionID: text,
    permission: text.optional(),
    type: text.optional(),
    patterns: z.array(text).optional(),
    pattern: patterns.optional(),
    messageID: text.optional(),
    callID: text.optional(),
    tool: z.looseObject({ messageID: text.optional(), callID: text.optional() }).optional(),
    title: text.optional(),
    metadata: z.record(text, z.unknown()).catch({}),
  })
  .transform(request => ({
    id: request.id,
    type: request.permission ?? request.type ?? 'tool',
    pattern: request.patterns ?? request.pattern,
    sessionID: request.sessionID,
    messageID: request.tool?.messageID ?? request.messageID ?? '',
    callID: request.tool?.callID ?? request.callID,
    title: request.title ?? request.permission ?? request.type ?? '',
    metadata: request.metadata,
    time: { created: Date.now() },
  }));

export type EnginePermission = z.infer<typeof permissionRequest>;
