/** The agent's list of steps. */
import type { PlanPart, PlanStep } from '../../../../domain/chats/message-parts.ts';
import { isRecord, ownValue } from '../../../../shared/unknown-values.ts';
import { redactSecrets } from '../../log/secrets.ts';
import { type EngineToolPart, toolInput } from '../engine-records.ts';

export interface EngineTodo {
  readonly content: string;
  readonly status: unknown;
}

const STEP_STATUS: Readonly<Record<string, PlanStep['status']>> = {
  completed: 'done',
  in_progress: 'doing',
  cancelled: 'skipped',
};

export function mapTodos(id: string, todos: readonly EngineTodo[]): PlanPart {
  const steps = todos.map(({ content, status }) => ({
    text: redactSecrets(content),
    status: ownValue(STEP_STATUS, String(status)) ?? 'todo',
  }));
  return { type: 'plan', id, steps };
}

/** The plan as the call writes it; null when it writes none. */
export function planOfCall(id: string, part: EngineToolPart): PlanPart | null {
  if (part.tool !== 'todowrite') return null;
  const { todos } = toolInput(part);
  return Array.isArray(todos) && todos.every(isTodo) ? mapTodos(id, todos) : null;
}

function isTodo(value: unknown): value is EngineTodo {
  return isRecord(value) && typeof value.content === 'string';
}
