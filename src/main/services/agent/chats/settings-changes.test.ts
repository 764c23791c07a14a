import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextRound } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import type { ModelRequest, ModelScript } from '../../../../../stand-ins/router/script.ts';
import { askingAgent, shell } from '../../../../../test/support/agent/asking-agent.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { testPlatform } from '../../../../../test/support/test-platform.ts';
import type { ReconfiguringPhase } from '../../../../domain/agent/agent-events.ts';
import { RESTART_NOTE, SETTINGS_NOTE } from '../../../../domain/agent/agent-notes.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { createSettings } from '../../../core/settings/create-settings.ts';
import { foldersMethods } from '../../../ports/families/folders.ts';
import { FolderGrants } from '../../files/folder-grants.ts';

/** Needs another environment than the one that runs. */
const NO_LANGUAGE_SERVERS: Partial<TaskSettings> = {
  languageTools: { lspEnabled: false, formattersEnabled: false, servers: [], formatters: [] },
};

test('a card that waits is answered by the settings that the user changes to', async () => {
  const chat = await chatWith(request =>
    toolResults(request) < 2 ? [shell(`touch ${toolResults(request)}`)] : [{ say: 'Both made' }],
  );
  await chat.service.send(chat.id, 'Make them');
  await chat.cardsShown(1);
  const { env } = chat.service.context;
  await chat.update({ approvals: 'auto' });
  expect(await chat.outcome()).toEqual(['shell completed', 'shell completed', 'Both made']);
  expect(chat.cards()).toMatchObject([{ decision: 'once' }]);
  expect(chat.service.context.env).toBe(env);
  expect(chat.lastHeard()).toContain(SETTINGS_NOTE);
  expect(JSON.stringify(chat.store.listMessages(chat.id))).not.toContain(SETTINGS_NOTE);
});

test('a task goes on in the environment that its new settings need', async () => {
  const chat = await chatWith(({ messages }) =>
    textOf(messages).includes(RESTART_NOTE)
      ? [{ say: 'Went on' }]
      : [{ say: 'Begun' }, { pause: 60_000 }],
  );
  const { service } = chat;
  const other = chat.newChat();
  await service.send(other.id, 'Work too');
  await service.send(chat.id, 'Work');
  const before = service.context.chat(chat.id)?.settings;
  await expect(chat.update(NO_LANGUAGE_SERVERS)).rejects.toThrow('another task is running');
  expect(service.context.chat(chat.id)?.settings).toEqual(before);

  await service.stop(other.id);
  await chat.update(NO_LANGUAGE_SERVERS);
  expect((await chat.outcome()).at(-1)).toBe('Went on');
  expect(chat.phases()).toEqual(['stopping', 'starting', 'resuming', null]);
  expect(chat.statuses()).toEqual(new Set(['idle', 'running', 'done']));
  expect(JSON.stringify(chat.store.listMessages(chat.id))).not.toContain(RESTART_NOTE);
});

test('a task whose new environment does not come up ends as an error and loses nothing', async () => {
  const chat = await chatWith(request =>
    toolResults(request) === 0
      ? [{ say: 'Begun' }, shell('sleep 60')]
      : [{ say: 'I know what I did' }],
  );
  const { service } = chat;
  await service.send(chat.id, 'Work');
  await chat.cardsShown(1);
  const { sandbox } = service.context.options;
  vi.spyOn(sandbox, 'ensure').mockRejectedValueOnce(new Error('disk full'));
  await expect(chat.update(NO_LANGUAGE_SERVERS)).rejects.toThrow('disk full');
  expect(service.context.chat(chat.id)).toMatchObject({
    status: 'error',
    settings: NO_LANGUAGE_SERVERS,
  });
  expect(await chat.outcome()).toEqual(['Begun', 'shell error']);

  await service.send(chat.id, 'Go on');
  expect(await chat.outcome()).toEqual(['Begun', 'shell error', 'I know what I did']);
  expect(chat.lastHeard()).toMatch(/Work.*Begun.*Go on/s);
});

test('a task works on when the user asks for an isolation that this computer does not have', async () => {
  const released = Promise.withResolvers<void>();
  const chat = await chatWith(async () => {
    await released.promise;
    return [{ say: 'Done' }];
  });
  await chat.service.send(chat.id, 'Work');
  const before = chat.settings();
  await expect(chat.update({ isolation: 'vm' })).rejects.toThrow('isolation-vm-requires-windows');
  released.resolve();
  expect(await chat.outcome()).toEqual(['Done']);
  expect(chat.settings()).toEqual(before);
  expect(chat.phases()).toEqual([]);
});

test.each<ReconfiguringPhase>(['stopping', 'starting', 'resuming'])(
  'a task that is stopped while its settings change stays stopped: %s',
  async stopAt => {
    const chat = await chatWith(({ messages }) =>
      messages.at(-1)?.text === 'Again' ? [{ say: 'Here I am' }] : [{ pause: 60_000 }],
    );
    const { service } = chat;
    await service.send(chat.id, 'Work');
    const stopped = new Promise<void>((resolve, reject) => {
      service.context.events.subscribe(event => {
        if (event.type !== 'chat.reconfiguring' || event.phase !== stopAt) return;
        void nextRound()
          .then(() => service.stop(chat.id))
          .then(resolve, reject);
      });
    });
    await Promise.all([chat.update(NO_LANGUAGE_SERVERS), stopped]);
    expect(service.context.chat(chat.id)?.status).toBe('stopped');
    await service.send(chat.id, 'Again');
    expect((await chat.outcome()).at(-1)).toBe('Here I am');
  },
);

test('a folder that the user withdraws is closed to the agent at work', async () => {
  const folder = temporaryFolder();
  const file = join(folder, 'secret.txt');
  writeFileSync(file, 'text');
  const withdrawn = Promise.withResolvers<void>();
  const chat = await chatWith(
    async request => {
      if (toolResults(request) === 1) await withdrawn.promise;
      return toolResults(request) < 2
        ? [{ call: 'read', with: { filePath: file } }]
        : [{ say: 'Done' }];
    },
    { approvals: 'auto-read', folders: [{ path: folder, mode: 'rw' }] },
  );
  await chat.service.send(chat.id, 'Read it twice');
  await expect.poll(() => chat.heard.length).toBe(2);
  expect(await chat.revoke(folder)).toBe(true);
  withdrawn.resolve();
  const [card] = await chat.cardsShown(1);
  expect(card).toMatchObject({ type: 'permission', resource: join(folder, '*') });
  const mounted = chat.service.context.env?.driver.mounts.map(({ hostPath }) => hostPath);
  expect(mounted).not.toContain(folder);
});

test('a folder that the user withdraws never reaches an environment or chat on its way', async () => {
  const folder = temporaryFolder();
  const folders = [{ path: join(folder, 'inner'), mode: 'rw' }] as const;
  const chat = await chatWith(() => [{ say: 'Hello' }], { folders });
  const { service } = chat;
  const sent = service.send(chat.id, 'Hi');
  await expect.poll(() => service.busy()).toBe(true);
  await Promise.all([
    expect(sent).rejects.toThrow('agent-environment-start-cancelled'),
    chat.revoke(folder),
  ]);
  expect(service.context.chat(chat.id)).toMatchObject({
    status: 'error',
    settings: { folders: [] },
  });

  await service.updateSettings(chat.id, { ...chat.settings(), folders }, async requested => {
    await service.revokeFolder(folder);
    return requested;
  });
  expect(chat.settings().folders).toEqual([]);
  expect(service.context.env).toBeNull();
});

async function chatWith(script: Extract<ModelScript, (...args: never) => unknown>, settings = {}) {
  const heard: ModelRequest[] = [];
  const agent = await askingAgent(request => {
    if (request.tools.length === 0) return [{ say: 'Title' }];
    heard.push(request);
    return script(request);
  }, settings);
  const { id, service, store } = agent;
  const stored = () => {
    const chat = service.context.chat(id);
    if (!chat) throw new Error('the chat is gone');
    return chat.settings;
  };
  return {
    ...agent,
    heard,
    cardsShown: agent.asked,
    settings: stored,
    lastHeard: () => textOf(heard.at(-1)?.messages ?? []),
    update: (changes: Partial<TaskSettings>) =>
      service.updateSettings(id, { ...stored(), ...changes }),
    /** As the pages do it. */
    revoke(folder: string) {
      const grants = new FolderGrants(store, () => [folder]);
      const methods = foldersMethods({
        grants,
        settings: createSettings(testPlatform().platform, store),
        agent: { load: async () => service },
        scheduler: { folderRevoked: async () => {} },
      });
      return methods['folders.revoke'](folder);
    },
    phases: () =>
      agent.events.flatMap(event => (event.type === 'chat.reconfiguring' ? [event.phase] : [])),
    statuses: () =>
      new Set(
        agent.events.flatMap(event =>
          event.type === 'chat.updated' && event.chat.id === id ? [event.chat.status] : [],
        ),
      ),
  };
}

function toolResults({ messages }: ModelRequest): number {
  return messages.filter(({ role }) => role === 'tool').length;
}

function textOf(messages: ModelRequest['messages']): string {
  return messages.map(({ text }) => text).join('\n');
}
