import { expect, test } from 'vitest';
import { boundChat } from '../../../../../test/support/servers/bound-chat.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';

const READER: AgentProfile = {
  id: 'reader',
  name: 'Reader',
  description: 'Reads {env:HOME}',
  prompt: 'Read it all.',
  modelId: null,
  use: 'both',
  canEdit: false,
  permissionRules: [
    { tool: 'read', pattern: '*', action: 'ask' },
    { tool: 'read', pattern: 'a*', action: 'allow' },
  ],
};

test.each(['opencode', 'supervisor'] as const)(
  '%s: the engine learns of the user’s agents and language tools, and refuses what it can’t do',
  async kind => {
    const {
      id: chatId,
      start,
      settings,
      client,
      binding,
    } = await boundChat(kind, () => [{ say: 'Done' }]);
    const { prompts } = start();
    prompts.customAgents = () => [READER];
    expect(await prompts.options(chatId)).toMatchObject({ agent: 'verdal' });

    const leading = { ...settings, agent: 'custom-reader' };
    const { agent, system } = await prompts.options(chatId, leading);
    expect(system).toContain('«Reader». Its instructions:\nRead it all.');
    const { data: agents = [] } = await client.v2.app.agents({ directory: binding.directory });
    expect(agents.find(({ name }) => name === agent)).toMatchObject({ mode: 'all', hidden: true });

    const server = (id: string) => ({ id, command: [id], extensions: ['.x'] });
    const tools = {
      lspEnabled: true,
      formattersEnabled: false,
      autoDownload: false,
      formatters: [],
    };
    for (const id of ['one', 'two']) {
      const languageTools = { ...tools, servers: [server(id)] };
      await prompts.options(chatId, { ...settings, languageTools });
      const { data: config } = await client.v2.config.get({ directory: binding.directory });
      expect(Object.keys(config?.lsp ?? {})).toEqual([id]);
    }
    const connectors = { ...settings.tools, connectors: ['mail'] };
    const unknown = prompts.options(chatId, { ...settings, tools: connectors });
    await expect(unknown).rejects.toThrow('remote-connector-unavailable');
  },
);
