/** What the engine of a server tells of a session's messages. Whatever else it sends stays with them. */
import { z } from 'zod';
import { remoteIdSchema } from '../../../../shared/remote-input-schema.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';

export const HISTORY_ROWS_MAX = 1000;
const PARTS_MAX = 10_000;
const TEXT_CHARS_MAX = 8 * 1024 * 1024;
const PATH_CHARS_MAX = 4096;

const id = remoteIdSchema;
const count = z.number().min(0).max(Number.MAX_SAFE_INTEGER);
const name = z.string().max(200);
const path = z.string().max(PATH_CHARS_MAX);
const longText = z.string().max(TEXT_CHARS_MAX);
/** Of a large file that was sent inline we need no more than that it was there. */
const fileAddress = z.string().transform(url => (url.length > TEXT_CHARS_MAX ? '' : url));
const values = z.record(z.string(), z.unknown());
const span = z.looseObject({ start: count, end: count.optional() });
const endedSpan = z.looseObject({ start: count, end: count });

const messageHeader = {
  id,
  sessionID: id,
  time: z.looseObject({ created: count, completed: count.optional() }),
};

export const historyMessage = z.discriminatedUnion('role', [
  z.looseObject({
    ...messageHeader,
    role: z.literal('user'),
    agent: name,
    model: z.looseObject({ providerID: name, modelID: name }),
  }),
  z.looseObject({
    ...messageHeader,
    role: z.literal('assistant'),
    /** The message of the user's that it answers. */
    parentID: id,
    modelID: name,
    providerID: name,
    mode: name,
    path: z.looseObject({ cwd: path, root: path }),
    cost: z.number(),
    tokens: z.looseObject({
      input: count,
      output: count,
      reasoning: count,
      cache: z.looseObject({ read: count, write: count }),
    }),
    error: z.looseObject({ name, data: values.default({}) }).optional(),
  }),
]);
export type HistoryMessage = z.infer<typeof historyMessage>;
export type HistoryAnswer = Extract<HistoryMessage, { role: 'assistant' }>;

const attachment = z.looseObject({ mime: name, url: fileAddress });

const toolState = z.discriminatedUnion('status', [
  z.looseObject({ status: z.literal('pending'), input: values, raw: z.string().optional() }),
  z.looseObject({
    status: z.literal('running'),
    input: values,
    time: span,
    title: z.string().optional(),
    metadata: values.optional(),
  }),
  z.looseObject({
    status: z.literal('completed'),
    input: values,
    output: longText,
    title: z.string(),
    metadata: values,
    time: endedSpan,
    attachments: z
      .array(z.unknown())
      .transform(entries => entries.flatMap(entry => attachment.safeParse(entry).data ?? []))
      .optional()
      .catch(undefined),
  }),
  z.looseObject({
    status: z.literal('error'),
    input: values,
    error: longText,
    metadata: values.optional(),
    time: endedSpan,
  }),
]);

const partHeader = { id, sessionID: id, messageID: id };

const partRecords = [
  z.looseObject({
    ...partHeader,
    type: z.literal('text'),
    text: longText,
    synthetic: z.boolean().optional(),
    ignored: z.boolean().optional(),
    time: span.optional(),
  }),
  z.looseObject({ ...partHeader, type: z.literal('reasoning'), text: longText, time: span }),
  z.looseObject({
    ...partHeader,
    type: z.literal('file'),
    mime: name,
    filename: z.string().max(1000).optional(),
    url: fileAddress,
  }),
  z.looseObject({
    ...partHeader,
    type: z.literal('tool'),
    callID: z.string().max(128),
    tool: name,
    state: toolState,
  }),
  z.looseObject({
    ...partHeader,
    type: z.literal('patch'),
    hash: name,
    files: z.array(path).max(PARTS_MAX),
  }),
  z.looseObject({ ...partHeader, type: z.literal('compaction'), auto: z.boolean() }),
] as const;

const PART_TYPES: ReadonlySet<unknown> = new Set(partRecords.map(({ shape }) => shape.type.value));

export const historyPart = z.discriminatedUnion('type', partRecords);

/** Whether it is a part that anybody reads: the engine also marks its steps with parts. */
export function isReadPart(value: unknown): boolean {
  return isRecord(value) && PART_TYPES.has(value.type);
}

/** Rows with their parts unchecked. */
export const historyRows = z
  .array(z.object({ info: historyMessage, parts: z.array(z.unknown()).max(PARTS_MAX) }))
  .max(HISTORY_ROWS_MAX);
