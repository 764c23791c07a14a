/** Agents that browse with the real browser. Their tasks are the test's: no engine runs. */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import type { AgentTabEvent } from '../../../src/domain/browser/agent-tab.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../src/domain/tasks/task-settings.ts';
import { AgentBrowser } from '../../../src/main/services/agent-browser/agent-browser.ts';
import type { BrowsingTask } from '../../../src/main/services/agent-browser/browser-task.ts';
import { Previews } from '../../../src/main/services/previews/previews.ts';
import { createChromiumShell } from '../../../src/shell/chromium/chromium-shell.ts';
import { disposableFolder } from '../disposable-folder.ts';

interface Task {
  settings: TaskSettings;
  proxy: BrowsingTask['proxy'];
  servers: readonly string[];
  /** What the user was asked, newest last. */
  readonly asked: string[];
  allows: boolean;
}

export async function browsingAgents() {
  const folder = disposableFolder();
  const shell = createChromiumShell({
    applicationName: 'Browsing Test',
    packaged: false,
    windowScripts: join(import.meta.dirname, '../../../dist/window'),
  });
  shell.moveData(folder.path);
  await shell.start({
    unseen: true,
    permissions: [],
    pageHeaders: () => ({}),
    onRefusedHost: () => {},
  });
  const tasks = new Map<string, Task>();
  const events: AgentTabEvent[] = [];
  const shown: string[] = [];
  const browser = new AgentBrowser({
    guestPartition: options => shell.guestPartition(options),
    previews: new Previews({ resolve: async file => file }),
    frameAddress: url => shell.frameAddress(url),
    task: async (chatId, signal) => taskOf(chatId, signal),
    tab: () => undefined,
    show: (_, url) => shown.push(url),
    emit: event => events.push(event),
  });

  function task(chatId: string): Task {
    const known = tasks.get(chatId) ?? {
      settings: { ...DEFAULT_TASK_SETTINGS, isolation: 'none' },
      proxy: null,
      servers: [],
      asked: [],
      allows: true,
    };
    tasks.set(chatId, known);
    return known;
  }

  function taskOf(chatId: string, signal: AbortSignal): BrowsingTask {
    const held = task(chatId);
    return {
      chatId,
      get settings() {
        return held.settings;
      },
      proxy: held.proxy,
      serverOrigins: () => held.servers,
      assertCurrent() {
        if (signal.aborted) throw new Error('Browser request cancelled');
      },
      async approve(summary, detail) {
        held.asked.push(`${summary} ${detail}`);
        if (!held.allows) throw new Error('Browser action was not approved');
      },
      resolveFile: async file => file,
    };
  }

  async function connect(chatId: string): Promise<Client> {
    const server = new McpServer({ name: 'tools', version: '1' });
    browser.register(server, chatId);
    const client = new Client({ name: 'agent', version: '1' });
    const [ours, theirs] = InMemoryTransport.createLinkedPair();
    await Promise.all([server.connect(theirs), client.connect(ours)]);
    return client;
  }

  const clients = new Map<string, Promise<Client>>();
  /** What the agent reads of a call; its failures, too. */
  async function use(chatId: string, name: string, args: object = {}): Promise<string> {
    const client = clients.get(chatId) ?? connect(chatId);
    clients.set(chatId, client);
    const result = await (await client).callTool({ name, arguments: { ...args } });
    const [content] = result.content as readonly { text?: string; data?: string }[];
    return content?.text ?? content?.data ?? '';
  }

  return {
    browser,
    shell,
    events,
    shown,
    task,
    use,
    /** Uses what a line of the newest outline names. */
    async useNamed(chatId: string, tool: string, name: string, args: object = {}) {
      const outline = await use(chatId, 'browser_snapshot');
      const line = outline.split('\n').find(each => each.includes(name));
      const [, ref] = /\[ref=(e\d+)\]/.exec(line ?? '') ?? [];
      if (ref === undefined) throw new Error(`${name} is not among:\n${outline}`);
      return use(chatId, tool, { ref, ...args });
    },
    page(name: string, html: string): string {
      const file = join(folder.path, name);
      writeFileSync(file, `<!doctype html>${html}`);
      return file;
    },
    async [Symbol.asyncDispose]() {
      await browser.close();
      await shell.stop();
      folder.remove();
    },
  };
}
