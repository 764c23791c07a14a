/** Chats of which one works and has to ask for everything. No engine runs. */
import { expect, vi } from 'vitest';
import type { PermissionPart } from '../../../src/domain/chats/message-parts.ts';
import type { ConnectorEntry } from '../../../src/domain/settings/settings-document.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../src/domain/tasks/task-settings.ts';
import { AgentApprovals } from '../../../src/main/services/agent/permissions/agent-approvals.ts';
import type { HostAction } from '../../../src/main/services/agent/permissions/external-actions.ts';
import { preparedAgent } from '../../../src/main/services/agent/prompt/fixtures/prepared-agent.ts';
import { newSessionState } from '../../../src/main/services/agent/sessions/session-state.ts';
import type { BridgeEndpoint } from '../../../src/main/services/sandbox/host-endpoints.ts';
import { chat } from '../records/chat-records.ts';
import { openedStore } from '../records/opened-store.ts';
import { temporaryFolder } from '../temporary-folder.ts';

const { tools } = DEFAULT_TASK_SETTINGS;
export const CLICK: HostAction = {
  kind: 'click',
  summary: 'Click',
  detail: 'OK',
  args: {},
  grant: 'Mail',
};
const MAIL: ConnectorEntry = {
  id: 'mail',
  name: 'Mail',
  url: '',
  auth: 'none',
  enabled: true,
  status: 'connected',
};

/** Its tool sessions are named after the folders of their engines. */
const BRIDGE: BridgeEndpoint = {
  url: '',
  host: '',
  port: 0,
  issueSessionToken: () => '',
  revokeSessionToken() {},
  allowCommand() {},
  folderOf: async toolSession => `/${toolSession}`,
};

export type AskingChats = ReturnType<typeof askingChats>;

/** Chat "one" works and has to ask; chat "two" has a session, too. */
export function askingChats(settings: Partial<TaskSettings> = {}) {
  const { store } = openedStore();
  const { context, env, prompt } = preparedAgent(temporaryFolder(), store, {
    connectors: () => [MAIL],
    hostBridge: () => BRIDGE,
  });
  for (const id of ['one', 'two']) {
    const sid = `session of ${id}`;
    const own: TaskSettings = {
      ...DEFAULT_TASK_SETTINGS,
      approvals: 'always',
      tools: { ...tools, connectors: ['mail'] },
      ...settings,
    };
    store.putChat(chat(id, { status: id === 'one' ? 'running' : 'done', settings: own }), sid);
    context.sessions.set(sid, newSessionState(id));
    context.chatToSession.set(id, sid);
    env.dirs.set(id, `/tools of ${id}`);
  }
  const approvals = new AgentApprovals(context, prompt, () => {});
  const abort = new AbortController();
  const card = (): PermissionPart | undefined =>
    [...(context.sessions.get('session of one')?.permissions.values() ?? [])].at(-1)?.part;
  /** The open card, once the service that asks has found its chat. */
  const asked = async () => {
    await vi.waitFor(() => expect(card()?.decision).toBeNull());
    return card();
  };
  return {
    context,
    approvals,
    abort,
    card,
    asked,
    click: () => approvals.approveHostAction('tools of one', CLICK, abort.signal),
    async answer(decision: 'once' | 'chat' | 'reject', note = '') {
      const { id = '' } = (await asked()) ?? {};
      await approvals.answerPermission('one', id, decision, note);
    },
    change(changes: Partial<TaskSettings>) {
      const current = context.chat('one');
      if (current) context.patchChat('one', { settings: { ...current.settings, ...changes } });
    },
  };
}
