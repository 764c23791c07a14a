/** A chat whose agent does what a script says, and what it asks the user meanwhile. */
import { expect, onTestFinished } from 'vitest';
import { isOpenRequest } from '../../../src/domain/agent/interruption.ts';
import type {
  MessagePart,
  PermissionPart,
  QuestionPart,
} from '../../../src/domain/chats/message-parts.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import type { ModelScript, ModelStep } from '../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../stand-ins/router/start.ts';
import { temporaryFolder } from '../temporary-folder.ts';
import { startTestAgent } from './test-agent.ts';

export type Card = PermissionPart | QuestionPart;

export async function askingAgent(script: ModelScript, settings: Partial<TaskSettings> = {}) {
  const router = await startStandInRouter({ script });
  const agent = await startTestAgent({ router, profile: temporaryFolder() });
  onTestFinished(async () => {
    await agent[Symbol.asyncDispose]();
    await router[Symbol.asyncDispose]();
  });
  const { service } = agent;
  const { id } = agent.newChat({ approvals: 'always', ...settings });
  const parts = (): readonly MessagePart[] =>
    agent.store
      .listMessages(id)
      .flatMap(message => (message.role === 'assistant' ? message.parts : []));
  const cards = (): readonly Card[] =>
    parts().filter(part => part.type === 'permission' || part.type === 'question');
  return {
    ...agent,
    id,
    cards,
    /** The cards that wait for the user, once there are as many. */
    async asked(count: number): Promise<readonly Card[]> {
      const open = () => cards().filter(isOpenRequest);
      await expect.poll(() => open().length).toBe(count);
      return open();
    },
    /** What each step came to, once the turn is over. */
    async outcome(): Promise<readonly string[]> {
      await agent.reached(id, 'done', 'error', 'stopped');
      return parts().flatMap(part => {
        if (part.type === 'text') return part.markdown;
        return part.type === 'tool' ? `${part.kind} ${part.status}` : [];
      });
    },
    change(changes: Partial<TaskSettings>) {
      const chat = service.context.chat(id);
      if (chat) service.context.patchChat(id, { settings: { ...chat.settings, ...changes } });
    },
  };
}

export function shell(command: string): ModelStep {
  return { call: 'bash', with: { command, description: command } };
}
