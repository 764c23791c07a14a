/** What sets the agent of a task, over a main process that the test plays. */

import {
  DEFAULT_TASK_SETTINGS,
  type PermissionRule,
} from '../../../src/domain/tasks/task-settings.ts';
import { chat } from '../../../test/support/records/chat-records.ts';
import { draw } from '../../../test/support/window/draw.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { AgentSettingsPanel } from './agent-settings-panel.tsx';
import '../../tokens.css';
import '../../base.css';

const push: PermissionRule = { tool: 'bash', pattern: 'git push*', action: 'ask' };
const all: PermissionRule = { tool: 'bash', pattern: '*', action: 'deny' };
const defaultTask = { ...DEFAULT_TASK_SETTINGS, permissionRules: [push] };

const executionTarget = { kind: 'remote', connectionId: 'own', directory: '/srv' } as const;
const onServer = { ...DEFAULT_TASK_SETTINGS, executionTarget };

const host = await startScriptedWindow({
  'settings.load': { language: 'en', defaultTask },
  'agent.listChats': [
    chat('first', { settings: { ...defaultTask, permissionRules: [push, all] } }),
    chat('second', { settings: defaultTask }),
    chat('ruled', { settings: onServer, remotePolicy: 'server' }),
    chat('agreed', { settings: onServer, remotePolicy: 'verified' }),
  ],
  'agent.updateSettings': undefined,
});
Object.assign(window, { host });
draw(
  <AppProvider value={{ app: host.app }}>
    <AgentSettingsPanel />
  </AppProvider>,
);
host.app.chats.selectChat('first');
