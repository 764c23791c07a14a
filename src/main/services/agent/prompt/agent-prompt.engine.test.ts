import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { ModelRequest } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { chat } from '../../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { buildConfig } from '../../opencode/config/build-config.ts';
import { configInput } from '../../opencode/config/fixtures/config-input.ts';
import { startTestEngine } from '../../opencode/fixtures/test-engine.ts';
import { RouterClient } from '../../router/router-client.ts';
import { preparedAgent } from './fixtures/prepared-agent.ts';

test('the model learns of its chat, its skills and the files that it got', async () => {
  const asked: ModelRequest[] = [];
  await using router = await startStandInRouter({
    script: request => {
      asked.push(request);
      return [{ say: 'Готово' }];
    },
  });
  const { key } = router.issueKey();
  const models = await new RouterClient({ baseUrl: router.url }).models(key);
  const model = models.find(({ images, tools }) => images && tools);
  if (!model) throw new Error('no model sees images');
  const profile = temporaryFolder();
  const { prompt, env, context } = preparedAgent(profile, openedStore().store, {
    models: () => models,
    skills: { revision: () => 0, files: async () => [] },
  });
  const settings = { ...chat('chat').settings, modelId: model.id };
  const task = chat('chat', { settings });
  context.options.store.putChat(task, null);
  const config = buildConfig(
    configInput({
      routerOrigin: router.url,
      models,
      settings,
      systemPrompt: 'Built-in prompt',
      liveSettings: true,
    }),
  );
  await using engine = await startTestEngine({ config, profile, routerKey: key });

  const directory = await prompt.directoryOf(env, task.id);
  const path = join(profile, 'letter.txt');
  writeFileSync(path, 'letter');
  const letter = { name: 'letter.txt', kind: 'file', size: 6, path } as const;
  const { images, note } = await prompt.attachmentParts(env.driver, directory, [letter], model);
  const session = await engine.client.session.create({ directory, title: 'Task' });
  const answer = await engine.client.session.prompt({
    sessionID: session.data?.id ?? '',
    directory,
    ...prompt.promptSettings(task),
    system: await prompt.systemPromptFor(task, directory),
    parts: [{ type: 'text', text: 'Go' }, ...images, ...(note ? [note] : [])],
  });
  expect(answer.error).toBeUndefined();

  const told = asked.find(({ tools }) => tools.length > 0)?.messages.map(({ text }) => text) ?? [];
  for (const expected of [
    'Built-in prompt',
    `Рабочая папка задачи: ${directory}`,
    'tarn-ui-check',
    'letter.txt (6 bytes): ',
  ]) {
    expect(told.join('\n')).toContain(expected);
  }
  // Nothing of the engine's own: no user has heard of it.
  expect(told.join('\n')).not.toContain('opencode');
});
