import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { askingAgent, shell } from '../../../../../test/support/agent/asking-agent.ts';
import { languageServerRoots } from '../../opencode/language-servers/language-server-roots.ts';

test('downloaded language servers stay while a task may need them', async () => {
  const { id, service, ...agent } = await askingAgent(({ messages }) =>
    messages.some(({ role }) => role === 'tool') ? [{ say: 'Done' }] : [shell('touch main.rs')],
  );
  const [cache = ''] = languageServerRoots(join(service.context.options.workRoot, '..')).all.map(
    root => root.cache,
  );
  const server = join(cache, 'packages/pyright');
  mkdirSync(server, { recursive: true });
  writeFileSync(join(server, 'program'), 'x'.repeat(1000));
  expect(await service.languageToolStatus(id)).toMatchObject({ running: false, languages: [] });

  await service.send(id, 'Begin a program');
  const [card] = await agent.asked(1);
  await expect(service.clearLanguageServerCache()).rejects.toThrow('language-servers-busy');
  await service.answerPermission(id, card?.id ?? '', 'once', '');
  await agent.outcome();
  expect(await service.languageToolStatus(id)).toMatchObject({
    running: true,
    languages: [{ id: 'rust' }],
  });
  expect(await service.languageServerCache()).toBeGreaterThanOrEqual(1000);
  expect(await service.clearLanguageServerCache(60_000)).toBe(0);
  expect(await service.clearLanguageServerCache()).toBe(1);
  expect(existsSync(server)).toBe(false);
});
