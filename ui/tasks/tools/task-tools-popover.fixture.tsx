/** The tools of a new task, on a computer with more connectors than one task may have. */

import type { ConnectorEntry } from '../../../src/domain/settings/settings-document.ts';
import { draw } from '../../../test/support/window/draw.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { AgentSettingsPanel } from '../agent-settings/agent-settings-panel.tsx';
import '../../tokens.css';
import '../../base.css';

function connector(name: string, status: ConnectorEntry['status'] = 'connected'): ConnectorEntry {
  const id = name.toLowerCase().replaceAll(' ', '-');
  return { id, name, url: `https://${id}.test/mcp`, auth: 'none', enabled: true, status };
}

const chosen = Array.from({ length: 126 }, (_, index) => connector(`Chosen ${index}`));
const spare = [1, 2, 3].map(index => connector(`Spare ${index}`));

const skill = (name: string, enabled = true) => ({
  name,
  description: `How to ${name}`,
  enabled,
  source: 'user',
  extraFiles: 0,
  updatedAt: 1,
});

const host = await startScriptedWindow({
  'skills.list': [skill('report'), skill('invoice'), skill('unused', false)],
  'settings.load': {
    language: 'en',
    connectors: [...chosen, ...spare, connector('Broken', 'error')],
  },
});
await host.app.chatSettings.updateTaskSettings({
  tools: {
    ...host.app.store.get().draftSettings.tools,
    connectors: chosen.map(({ id }) => id),
  },
});
Object.assign(window, { host });
draw(
  <AppProvider value={{ app: host.app }}>
    <AgentSettingsPanel />
  </AppProvider>,
);
