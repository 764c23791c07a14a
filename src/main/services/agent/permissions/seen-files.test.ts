import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { playerOf, taskScript } from '../../../../../stand-ins/router/script.ts';
import { askingAgent, shell } from '../../../../../test/support/agent/asking-agent.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';

test.each([
  { isolation: 'none', reached: 'ok' },
  { isolation: 'process', reached: 'path' },
] as const)(
  'with isolation $isolation an agent hands over what is there, and hears what is not',
  async ({ isolation, reached }) => {
    const folder = temporaryFolder();
    const leadingOut = join(folder, 'leading-out');
    symlinkSync('/etc/passwd', leadingOut);
    const files = ['made.txt', 'missing.txt', leadingOut];
    const handOver = files.map(path => ({ call: 'host_ui_send_file', with: { path } }));
    const script = taskScript([[shell('echo tea > made.txt')], handOver, [{ say: 'Done' }]]);
    const play = playerOf(script);
    let told: readonly string[] = [];
    const agent = await askingAgent(
      request => {
        const results = request.messages.filter(({ role }) => role === 'tool');
        if (request.tools.length > 0) told = results.slice(1).map(({ text }) => text);
        return play(request);
      },
      { approvals: 'auto', isolation, folders: [{ path: folder, mode: 'rw' }] },
    );
    await agent.service.send(agent.id, 'Go');
    expect(await agent.outcome()).toContain('Done');
    expect(told).toEqual(
      ['ok', 'path', reached].map(begin => expect.stringMatching(`^${begin}: `)),
    );
  },
);
