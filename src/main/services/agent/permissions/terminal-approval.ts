/** Leave to read a tab of the user's terminal, or to run a command in a new one. */

import { isTaskToolEnabled } from '../../../../domain/tasks/task-settings.ts';
import type { AgentContext } from '../agent-context.ts';
import { readOnlyAgent } from '../chats/chat-agent.ts';
import type { ExternalAction, ExternalApprovals } from './external-approvals.ts';
import { requireChat, requireSession } from './task-chat.ts';
import { commandDecision, isShellDisabled } from './task-commands.ts';

export type TerminalUse = 'read' | 'run';

/** `detail` is the tab to read, or the command to run. */
export async function approveTerminal(
  context: AgentContext,
  cards: ExternalApprovals,
  chatId: string,
  use: TerminalUse,
  detail: string,
  signal?: AbortSignal,
): Promise<void> {
  if (terminalDecision(context, chatId, use, detail) === 'allow') return;
  const approval = await cards.approveExternalAction(
    requireSession(context, chatId),
    use === 'read' ? readingOf(detail) : runOf(detail),
    signal,
    { auto: use === 'read', rememberKind: false, outsideSandbox: false },
  );
  if (approval.decision !== 'allow') throw new Error('terminal-action-not-approved');
  terminalDecision(context, chatId, use, detail);
}

/** Throws what is forbidden. */
function terminalDecision(
  context: AgentContext,
  chatId: string,
  use: TerminalUse,
  detail: string,
): 'allow' | 'ask' {
  const chat = requireChat(context, chatId);
  if (readOnlyAgent(context, chat.settings)) throw new Error('agent-cannot-use-terminal');
  if (isShellDisabled(context, chat)) throw new Error('agent-profile-terminal-disabled');
  if (!isTaskToolEnabled(chat.settings, 'terminal')) throw new Error('task-terminal-tool-disabled');
  if (use === 'read') return 'ask';
  const decision = commandDecision(context, chat, detail);
  if (decision === 'deny') throw new Error('task-rules-command-denied');
  return decision;
}

function readingOf(tab: string): ExternalAction {
  return {
    summary: `Прочитать вкладку терминала ${tab}`,
    detail: `Агент прочитает последние строки вкладки ${tab}`,
    resource: 'Терминал',
    kind: 'shell',
    actionLabel: { kind: 'terminal', mode: 'read', tab },
  };
}

function runOf(command: string): ExternalAction {
  return {
    summary: 'Выполнить команду во вкладке терминала',
    detail: command,
    resource: 'Терминал',
    kind: 'shell',
    actionLabel: { kind: 'terminal', mode: 'run' },
  };
}
