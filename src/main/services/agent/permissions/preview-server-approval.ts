/** Leave to start a server that shows the task's work. */
import { isPlanMode } from '../../../../domain/agent/agents.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import type { ActionLabel } from '../../../../domain/permissions/permission-cards.ts';
import { isTaskToolEnabled } from '../../../../domain/tasks/task-settings.ts';
import { redactSecrets } from '../../log/secrets.ts';
import type { AgentContext } from '../agent-context.ts';
import { readOnlyAgent } from '../chats/chat-agent.ts';
import type { PreviewServerCard } from './external-actions.ts';
import type { ExternalAction, ExternalApprovals } from './external-approvals.ts';
import { requireChat, requireSession } from './task-chat.ts';
import { commandDecision, isShellDisabled, rulesAllow } from './task-commands.ts';

/** `isRemembered`: the user has allowed this very command for the whole chat. */
export async function approvePreviewServer(
  context: AgentContext,
  cards: ExternalApprovals,
  chatId: string,
  server: PreviewServerCard,
  isRemembered: boolean,
  signal?: AbortSignal,
): Promise<'once' | 'chat'> {
  const chat = requireChat(context, chatId);
  assertMayStart(context, chat, server);
  if (isRemembered) return 'chat';
  if (rulesAllow(context, chat, commandWithVariables(server))) return 'once';
  const approval = await cards.approveExternalAction(
    requireSession(context, chatId),
    cardOf(server),
    signal,
    { auto: false, rememberKind: false, outsideSandbox: false },
  );
  if (approval.decision !== 'allow') throw new Error('server-start-not-approved');
  assertMayStart(context, requireChat(context, chatId), server);
  return approval.scope ?? 'once';
}

function assertMayStart(context: AgentContext, chat: ChatRecord, server: PreviewServerCard): void {
  const { settings } = chat;
  if (isPlanMode(settings)) throw new Error('plan-mode-servers-forbidden');
  if (readOnlyAgent(context, settings)) throw new Error('read-only-agent-servers-forbidden');
  if (isShellDisabled(context, chat)) throw new Error('agent-profile-bash-forbidden');
  if (!isTaskToolEnabled(settings, 'servers')) throw new Error('task-servers-tool-disabled');
  const lines = [commandWithVariables(server), server.line];
  if (lines.some(line => commandDecision(context, chat, line) === 'deny')) {
    throw new Error('task-rules-command-denied');
  }
}

function commandWithVariables({ line, env = {} }: PreviewServerCard): string {
  return [...Object.entries(env).map(([name, value]) => `${name}=${value}`), line].join(' ');
}

function cardOf(server: PreviewServerCard): ExternalAction {
  const { line, cwd, name, port, env = {}, readyPath, extraPorts = [] } = server;
  const environment = Object.entries(env)
    .map(([variable, value]) => `${variable}=${JSON.stringify(value)}`)
    .join(' ');
  const surroundings = [
    `Папка: ${cwd}`,
    ...(environment ? [`окружение: ${environment}`] : []),
    ...(extraPorts.length > 0 ? [`ещё порты: ${extraPorts.join(', ')}`] : []),
  ];
  const lines = [line, '', surroundings.join(' · ')];
  if (readyPath) lines.push(`Проверка готовности: GET ${readyPath}`);
  const actionLabel: ActionLabel = {
    kind: 'preview',
    name: redactSecrets(name),
    port,
    command: redactSecrets(line),
    cwd: redactSecrets(cwd),
    environment: redactSecrets(environment),
    extraPorts: extraPorts.join(', '),
    ...(readyPath && { readyPath: redactSecrets(readyPath) }),
  };
  return {
    summary: `Запустить сервер «${name}» и показать порт ${port} в Tarn`,
    detail: lines.join('\n'),
    resource: `Сервер превью ${name}`,
    kind: 'shell',
    actionLabel,
  };
}
