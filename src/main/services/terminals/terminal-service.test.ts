import { randomUUID } from 'node:crypto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { PATIENCE_MS } from '../../../../test/support/patience.ts';
import { stillRunning } from '../../../../test/support/processes.ts';
import type { TerminalEvent } from '../../../domain/terminals/terminal-tab.ts';
import { spawnPseudoTerminal } from '../../../shell/system/pseudo-terminal.ts';
import type { TerminalLaunch } from '../sandbox/sandbox-driver.ts';
import { terminalTail } from './register-terminal-tools.ts';
import { TerminalService } from './terminal-service.ts';

/** Shells that all bear a mark, so that whatever they leave running is found. */
function shells(command?: () => Promise<TerminalLaunch>) {
  const mark = `SHELLS=${randomUUID()}`;
  const [name = '', value = ''] = mark.split('=');
  const env = { PATH: process.env.PATH ?? '', PS1: '$ ', [name]: value };
  const events: TerminalEvent[] = [];
  const service = new TerminalService({
    spawn: spawnPseudoTerminal,
    command: command ?? (async () => ({ file: '/bin/sh', args: [], cwd: '/', env })),
    emit: event => events.push(event),
  });
  onTestFinished(async () => {
    await service.closeAll();
    expect(await stillRunning(mark, PATIENCE_MS)).toEqual([]);
  });
  const output = (id: string) => service.list('chat').find(tab => tab.id === id)?.backlog ?? '';
  return { service, events, output };
}

test('a shell works in a terminal of the given size, and tells its end', async () => {
  const { service, events, output } = shells();
  const { id } = await service.open('chat', 120, 32);
  service.write(id, 'stty size; echo "Приве"т\r');
  await expect.poll(() => output(id)).toMatch(/32 120\r\nПривет/);
  service.resize(id, 100, 20);
  service.write(id, 'stty size; exit 3\r');
  await expect.poll(() => events.at(-1)).toEqual({ type: 'exit', id, code: 3 });
  expect(output(id)).toContain('20 100');
  expect(service.list('chat')).toMatchObject([{ id, exited: true }]);
  const told = events.map(event => (event.type === 'data' ? event.data : '')).join('');
  expect(told).toBe(output(id));
});

test('what is left of a long output is its end', async () => {
  const { service, output } = shells();
  const { id } = await service.open('chat', 80, 24);
  service.write(id, "head -c 300000 /dev/zero | tr '\\0' x; echo en''d\r");
  await expect.poll(() => output(id)).toContain('xend');
  expect(output(id)).toHaveLength(262_144);
});

test('closing ends also what ignores it', async () => {
  const { service, events, output } = shells();
  const { id } = await service.open('chat', 80, 24);
  service.write(id, `trap '' HUP; (trap '' HUP; sleep 60) & echo read''y\r`);
  await expect.poll(() => output(id)).toContain('ready');
  await service.close(id);
  expect(service.list('chat')).toEqual([]);
  expect(events.some(({ type }) => type === 'exit')).toBe(false);
});

test('a chat has eight terminals at most, and none that was still on its way when it was left', async () => {
  const { service } = shells();
  const opens = Array.from({ length: 9 }, () => service.open('chat', 80, 24));
  const outcomes = await Promise.allSettled(opens);
  expect(outcomes.filter(({ status }) => status === 'fulfilled')).toHaveLength(8);
  expect(outcomes.at(-1)).toMatchObject({ reason: new Error('terminal-per-task-limit') });

  const started = Promise.withResolvers<TerminalLaunch>();
  const asked = Promise.withResolvers<void>();
  const dispose = vi.fn();
  const late = shells(() => {
    asked.resolve();
    return started.promise;
  });
  const open = late.service.open('chat', 80, 24);
  await asked.promise;
  const closed = late.service.closeAll('chat');
  started.resolve({ file: '/bin/sh', args: [], dispose });
  await expect(open).rejects.toThrow('operation-cancelled');
  await closed;
  expect(dispose).toHaveBeenCalledOnce();
});

test('an agent reads what a person would see', () => {
  const backlog = '\u001b]0;title\u0007\u001b[1;32mok\u001b[0m 10%\r20%\r\n\r\n   \r\n';
  expect(terminalTail(backlog, 80)).toBe('ok 10%\n20%');
  expect(terminalTail(backlog, 1)).toBe('20%');
});
