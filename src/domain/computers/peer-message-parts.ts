/** The parts of an answer as another computer sends them. */
import { z } from 'zod';
import { cutWithEllipsis } from '../../shared/plain-text.ts';
import { isRecord, ownValue } from '../../shared/unknown-values.ts';
import type { MessagePart } from '../chats/message-parts.ts';
import { REASONING_EFFORTS } from '../tasks/task-settings.ts';

const ID_MAX = 256;
const PATH_MAX = 8192;
const LABEL_MAX = 4096;
const QUESTION_GROUPS_MAX = 32;
const PART_TYPE_MAX = 32;

export const peerId = z.string().min(1).max(ID_MAX);
export const peerPath = z.string().max(PATH_MAX);
export const peerLabel = z.string().max(LABEL_MAX);
export const peerCount = z.int().min(0);
/** Set or not there at all. */
export const peerMark = z
  .boolean()
  .transform(isSet => isSet || undefined)
  .exactOptional();

const text = z.string();
const optionalText = text.exactOptional();
/** A command or a name of any length may stand in a title. */
const caption = text.transform(title => cutWithEllipsis(title, LABEL_MAX));

const KINDS = [
  'read',
  'write',
  'shell',
  'agent',
  'web',
  'browser',
  'document',
  'computer',
  'connector',
] as const;
const toolKind = z.enum(KINDS);

const toolDetails = z.object({
  command: optionalText,
  output: optionalText,
  diff: optionalText,
  created: z.boolean().exactOptional(),
  exitCode: z.int().exactOptional(),
  stopped: z.boolean().exactOptional(),
  files: z.array(peerPath).exactOptional(),
  url: peerPath.exactOptional(),
  error: optionalText,
  agentId: peerId.exactOptional(),
  images: z.array(text).exactOptional(),
});

const actionLabel = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('browser'), action: z.enum(['click', 'type', 'key']) }),
  z.object({
    kind: z.literal('terminal'),
    mode: z.enum(['read', 'run']),
    tab: peerLabel.exactOptional(),
  }),
  z.object({
    kind: z.literal('schedule'),
    action: z.enum(['create', 'update', 'remove', 'run']),
    name: peerLabel,
  }),
  z.object({ kind: z.literal('desktop'), action: text, resource: text }),
  z.object({ kind: z.literal('connector'), name: peerLabel }),
  z.object({
    kind: z.literal('preview'),
    name: peerLabel,
    port: z.int().min(1).max(65_535),
    command: text,
    cwd: peerPath,
    environment: optionalText,
    extraPorts: peerLabel.exactOptional(),
    readyPath: peerPath.exactOptional(),
  }),
]);

const answeredBy = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('user') }),
  z.object({
    kind: z.literal('agent'),
    agentId: peerId,
    name: peerLabel,
    modelId: peerLabel,
    reasoningEffort: z.enum(REASONING_EFFORTS).nullable(),
  }),
]);

const recapAction = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('reply'), label: peerLabel, text }),
  z.object({ kind: z.literal('commit'), label: peerLabel, message: text }),
  z.object({ kind: z.literal('open_changes'), label: peerLabel }),
  z.object({ kind: z.literal('open_preview'), label: peerLabel, url: peerPath }),
]);

const questionItem = z.object({
  header: peerLabel,
  question: text,
  options: z.array(z.object({ label: peerLabel, description: text })).max(QUESTION_GROUPS_MAX),
  multiple: z.boolean(),
  custom: z.boolean(),
});

const streamed = { id: peerId, markdown: text, streaming: z.boolean().default(false) };

const questionPart = z.object({
  type: z.literal('question'),
  id: peerId,
  questions: z.array(questionItem).max(QUESTION_GROUPS_MAX),
  answers: z.array(z.array(peerLabel).max(QUESTION_GROUPS_MAX)).max(QUESTION_GROUPS_MAX).nullable(),
  answeredBy: answeredBy.exactOptional(),
  dismissed: z.boolean().exactOptional(),
  expired: peerMark,
  askedAt: z.number(),
  subagent: peerLabel.exactOptional(),
});

const PARTS: Readonly<Record<MessagePart['type'], z.ZodType<MessagePart>>> = {
  text: z.object({ type: z.literal('text'), ...streamed }),
  reasoning: z.object({ type: z.literal('reasoning'), ...streamed }),
  plan: z.object({
    type: z.literal('plan'),
    id: peerId,
    steps: z.array(z.object({ text, status: z.enum(['todo', 'doing', 'done', 'skipped']) })),
  }),
  tool: z.object({
    type: z.literal('tool'),
    id: peerId,
    kind: toolKind,
    operation: z.enum([...KINDS, 'search', 'list']).exactOptional(),
    title: caption,
    titleLabel: z.object({ code: peerLabel, value: caption.exactOptional() }).exactOptional(),
    status: z.enum(['pending', 'running', 'completed', 'error']),
    details: toolDetails,
    startedAt: z.number(),
    endedAt: z.number().nullable(),
  }),
  file: z.object({
    type: z.literal('file'),
    // The mapping joins a part's id and the file's path.
    id: z
      .string()
      .min(1)
      .max(ID_MAX + 1 + PATH_MAX),
    path: peerPath,
    change: z.enum(['created', 'modified']),
    size: peerCount,
    previewable: z.boolean(),
    sent: peerMark,
    caption: optionalText,
  }),
  permission: z.object({
    type: z.literal('permission'),
    id: peerId,
    action: peerLabel,
    resource: text,
    actionLabel: actionLabel.exactOptional(),
    detail: text,
    kind: toolKind,
    outsideSandbox: z.boolean(),
    decision: z.enum(['once', 'chat', 'reject']).nullable(),
    expired: peerMark,
    note: text,
    noteLabel: z
      .enum([
        'cancelled',
        'timedOut',
        'toolDisabled',
        'subagentsDisabled',
        'policyDenied',
        'chatRemoved',
        'environmentStopped',
        'taskStopped',
      ])
      .exactOptional(),
  }),
  question: z.preprocess(withFewerGroups, questionPart),
  recap: z.object({
    type: z.literal('recap'),
    id: peerId,
    recap: text,
    ask: text.nullable(),
    actions: z.array(recapAction).max(32),
  }),
  chapter: z.object({
    type: z.literal('chapter'),
    id: peerId,
    title: peerLabel,
    summary: text.nullable(),
  }),
  widget: z.object({ type: z.literal('widget'), id: peerId, title: peerLabel, html: text }),
  proposal: z.object({ type: z.literal('proposal'), id: peerId, title: peerLabel, brief: text }),
  show: z.object({
    type: z.literal('show'),
    id: peerId,
    pane: z.enum(['files', 'changes', 'terminal', 'browser']),
    path: peerPath.nullable(),
    line: peerCount.nullable(),
    server: peerLabel.nullable(),
  }),
};

const partHeader = z.object({ type: z.string().max(PART_TYPE_MAX) });

/** Leaves out the parts that this version doesn't know or can't accept: the others still count. */
export function parseParts(values: readonly unknown[]): readonly MessagePart[] {
  return values.flatMap(value => {
    const type = partHeader.safeParse(value).data?.type ?? '';
    return ownValue(PARTS, type)?.safeParse(value).data ?? [];
  });
}

function withFewerGroups(part: unknown): unknown {
  if (!isRecord(part) || !Array.isArray(part.questions)) return part;
  const { questions, answers } = part;
  return {
    ...part,
    questions: questions.slice(0, QUESTION_GROUPS_MAX),
    answers: Array.isArray(answers) ? answers.slice(0, QUESTION_GROUPS_MAX) : answers,
  };
}
