/** The commands that a chat's agents have run, as the activity panel lists them. */
import type {
  AssistantMessage,
  MessageRecord,
  SubagentRecord,
} from '../../domain/chats/chat-records.ts';
import { isBusy } from '../../domain/chats/chat-rules.ts';
import type { MessagePart, ToolPart } from '../../domain/chats/message-parts.ts';
import { firstLine } from '../../shared/plain-text.ts';

export type ActivityStatus = SubagentRecord['status'];

export interface ShellTask {
  /** Of the step that runs the command. */
  readonly id: string;
  readonly title: string;
  readonly command: string;
  readonly output: string;
  readonly error: string | null;
  readonly status: ActivityStatus;
  readonly startedAt: number;
  readonly endedAt: number | null;
  /** The subagent that runs it; null for the chat's own agent. */
  readonly agentId: string | null;
}

/** Of failures that old records hold without telling whether somebody stopped the command. */
const STOPPED_ERROR = /abort|остановлено/i;

/** In a long chat only the last answer changes: the commands of the others are read once. */
const known = new WeakMap<AssistantMessage, readonly ShellTask[]>();

/** In the order in which they began. */
export function chatTasks(
  messages: readonly MessageRecord[],
  subagents: readonly SubagentRecord[],
): readonly ShellTask[] {
  const ofSubagents = subagents.flatMap(({ id, messages }) => shellTasksOf(messages, id));
  return [...shellTasksOf(messages, null), ...ofSubagents].toSorted(
    (one, other) => one.startedAt - other.startedAt,
  );
}

function shellTasksOf(
  messages: readonly MessageRecord[],
  agentId: string | null,
): readonly ShellTask[] {
  return messages.flatMap(message => {
    if (message.role !== 'assistant') return [];
    const tasks = known.get(message) ?? tasksOf(message, agentId);
    known.set(message, tasks);
    return tasks;
  });
}

function tasksOf(message: AssistantMessage, agentId: string | null): readonly ShellTask[] {
  return message.parts.flatMap((part, place) =>
    part.type === 'tool' && part.kind === 'shell' && !lacksLeave(message.parts, place)
      ? [shellTask(part, message.status, agentId)]
      : [],
  );
}

/**
 * The cards with which a step asks the user stand right behind it: until all are answered nothing runs,
 * and nothing ever did when one has expired.
 */
function lacksLeave(parts: readonly MessagePart[], step: number): boolean {
  for (let place = step + 1; ; place += 1) {
    const card = parts[place];
    if (card?.type !== 'permission') return false;
    if (card.decision === null) return true;
  }
}

function shellTask(
  part: ToolPart,
  answer: AssistantMessage['status'],
  agentId: string | null,
): ShellTask {
  const { id, details, startedAt, endedAt } = part;
  const { command = '', output = '', error = null } = details;
  const status = shellTaskStatus(part, answer);
  return {
    id,
    title: firstLine(command) || part.title,
    command,
    output,
    error: status === 'error' ? error : null,
    status,
    startedAt,
    endedAt,
    agentId,
  };
}

function shellTaskStatus(
  { status, details }: Pick<ToolPart, 'status' | 'details'>,
  answer: AssistantMessage['status'],
): ActivityStatus {
  if (details.stopped) return 'stopped';
  if (status === 'completed') return 'done';
  if (status !== 'error') return isBusy(answer) ? 'running' : 'stopped';
  const wasStopped = details.stopped === undefined && STOPPED_ERROR.test(details.error ?? '');
  return wasStopped ? 'stopped' : 'error';
}

/** Null when nobody knows: it neither runs nor has an end. */
export function elapsedTime(
  { status, startedAt, endedAt }: Pick<ShellTask, 'status' | 'startedAt' | 'endedAt'>,
  now: number,
): number | null {
  if (endedAt === null && status !== 'running') return null;
  return Math.max(0, (endedAt ?? now) - startedAt);
}
