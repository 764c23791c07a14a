import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { taskScript } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { startTestAgent } from '../../../../../test/support/agent/test-agent.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { ApprovalMode } from '../../../../domain/tasks/task-settings.ts';

test.each<[ApprovalMode, boolean]>([
  ['always', false],
  ['auto', true],
])(
  'a line about which the engine asks nobody runs only where all may: %s',
  async (approvals, runs) => {
    const line = 'cd . > emptied.txt';
    const script = taskScript([
      [{ call: 'bash', with: { command: line, description: 'Empty a file' } }],
      [{ say: 'Done' }],
    ]);
    await using router = await startStandInRouter({ script });
    await using agent = await startTestAgent({ router, profile: temporaryFolder() });
    const { id } = agent.newChat({ approvals });
    await agent.service.send(id, 'Empty it');
    await agent.reached(id, 'done', 'error');
    expect(existsSync(join(agent.service.context.workFolder(id), 'emptied.txt'))).toBe(runs);
  },
);
