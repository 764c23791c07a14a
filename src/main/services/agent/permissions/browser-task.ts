/** What a call of the agent's browser may do, for the task that it belongs to. */
import { realpath } from 'node:fs/promises';
import { isBusy } from '../../../../domain/chats/chat-rules.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { isTaskToolEnabled } from '../../../../domain/tasks/task-settings.ts';
import { canonicalPath, isInsideAny } from '../../files/paths.ts';
import type { AgentContext } from '../agent-context.ts';
import { readOnlyAgent } from '../chats/chat-agent.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import { callerSession } from './bridge-callers.ts';
import type { BrowserTask } from './external-actions.ts';
import type { ExternalApprovals } from './external-approvals.ts';
import { listedChat } from './task-chat.ts';

const OUTSIDE = 'File is outside this task';

export async function browserTask(
  context: AgentContext,
  cards: ExternalApprovals,
  toolSession: string,
  signal: AbortSignal,
): Promise<BrowserTask> {
  const caller = await callerSession(context, toolSession);
  const chat = caller && context.chat(caller.state.chatId);
  const { env } = context;
  if (!caller || !chat || !env || !mayBrowse(context, chat.settings)) {
    throw new Error('Browser is unavailable for this task');
  }
  const { sid, state } = caller;
  const { chatId } = state;
  const mark = context.stopMark(chatId);
  const settings = () => context.chat(chatId)?.settings ?? chat.settings;

  const assertCurrent = () => {
    const current = listedChat(context, chatId);
    const isCurrent =
      !signal.aborted &&
      context.isCurrent(env, mark) &&
      context.sessions.get(sid) === state &&
      !state.stopped &&
      current !== null &&
      isBusy(current.status) &&
      mayBrowse(context, current.settings);
    if (!isCurrent) throw new Error('Browser request cancelled');
  };
  assertCurrent();

  return {
    chatId,
    get settings() {
      return settings();
    },
    proxy: proxyOf(env),
    assertCurrent,

    async approve(summary, detail, action) {
      assertCurrent();
      const approval = await cards.approveExternalAction(
        sid,
        {
          summary,
          detail,
          resource: 'Браузер задачи',
          kind: 'browser',
          ...(action && { actionLabel: { kind: 'browser', action } }),
        },
        signal,
      );
      assertCurrent();
      if (approval.decision !== 'allow') throw new Error('Browser action was not approved');
    },

    async resolveFile(file) {
      assertCurrent();
      const path = env.driver.hostPath(file);
      if (path === null) throw new Error(OUTSIDE);
      const { folders } = settings();
      // A link could lead anywhere: only where it ends counts.
      const real = await realpath(path);
      assertCurrent();
      if (JSON.stringify(settings().folders) !== JSON.stringify(folders)) {
        throw new Error('Folder grants changed during browser request');
      }
      const granted = [context.workFolder(chatId), ...folders.map(folder => folder.path)];
      if (!isInsideAny(real, granted.map(canonicalPath))) throw new Error(OUTSIDE);
      return real;
    },
  };
}

function mayBrowse(context: AgentContext, settings: TaskSettings): boolean {
  return isTaskToolEnabled(settings, 'browser') && !readOnlyAgent(context, settings);
}

function proxyOf({ network, egressToken }: RunningEnvironment): BrowserTask['proxy'] {
  const port = network.proxy?.port;
  return port === undefined || egressToken === null ? null : { port, token: egressToken };
}
