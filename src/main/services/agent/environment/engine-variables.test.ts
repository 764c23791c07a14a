import { readFileSync } from 'node:fs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { taskScript } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { startTestAgent } from '../../../../../test/support/agent/test-agent.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { ripgrepPath } from '../../opencode/search-program.ts';

test('agents search files without the network where the computer has no program for it', async context => {
  if (ripgrepPath() === null) return context.skip();
  vi.stubEnv('PATH', temporaryFolder());
  onTestFinished(() => void vi.unstubAllEnvs());
  const search = { call: 'grep', with: { pattern: 'Tarn', path: import.meta.dirname } };
  await using router = await startStandInRouter({
    script: taskScript([[search], [{ say: 'Готово' }]]),
  });
  await using agent = await startTestAgent({ router, profile: temporaryFolder() });
  const { id } = agent.newChat({ approvals: 'auto' });
  await agent.service.send(id, 'Найди');
  const [, answer] = await agent.reached(id, 'done', 'error');
  expect(answer).toMatchObject({ parts: [{ type: 'tool', status: 'completed' }, {}] });
  expect(readFileSync(agent.logFile, 'utf8')).not.toContain('egress CONNECT');
});
