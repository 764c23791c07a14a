import { expect, test } from 'vitest';
import type { ChatRecord } from '../src/domain/chats/chat-records.ts';
import type { ModelRequest } from '../stand-ins/router/script.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';

const PORT = 8643;
const SERVE = `require('node:http').createServer((_, answer) => answer.end('hello')).listen(${PORT})`;
const LAUNCH = {
  version: 1,
  servers: [{ name: 'web', command: 'node', args: ['-e', SERVE], port: PORT }],
};

test('in a sandbox an agent starts a server and a terminal, in which the user goes on with a Russian keyboard', async () => {
  const told: string[] = [];
  const play = ({ messages, tools }: ModelRequest) => {
    if (tools.length === 0) return [{ say: 'Сервер' }];
    const answers = messages.filter(({ role }) => role === 'tool').map(({ text }) => text);
    told.push(...answers.slice(told.length));
    const steps = [
      { call: 'write', with: { filePath: '.tarn/launch.json', content: JSON.stringify(LAUNCH) } },
      { call: 'host_server_start', with: { name: 'web' } },
      { call: 'host_terminal_run', with: { command: 'stty size' } },
    ];
    return [steps[answers.length] ?? { say: 'Готово' }];
  };
  const { start } = await appOnDesktop(play);
  const app = await start({ env: systemSpeaks('ru') });
  const { hands } = app;
  await hands.click(/^Изоляция:/);
  await hands.click(/^Песочница процесса/);
  await hands.click({ css: '.composer textarea' });
  await hands.writeIn('ru');
  await hands.type('Запусти сервер');
  await hands.press('Enter');
  await app.see('Запустить сервер «web»');
  await hands.click('Разрешить один раз');

  const screen = () => app.evaluate('document.querySelector(".xterm-rows")?.textContent');
  // The pane may have fitted it to its own size by then.
  await expect.poll(screen).toMatch(/stty size\s*\d+ \d+/);
  await app.see('Готово');
  expect(told[1]).toContain('Сервер готов: web · ready · http://127.0.0.1:');
  const [url = ''] = /http:\S+/.exec(told[1] ?? '') ?? [];
  expect(await (await fetch(url)).text()).toBe('hello');

  await hands.click({ css: '.terminal-view' });
  await hands.writeIn('us');
  await hands.type('cat');
  await hands.press('Enter');
  // Until then the shell would take the keys.
  await expect.poll(() => app.processes().map(({ command }) => command)).toContain('cat');
  await hands.writeIn('ru');
  await hands.type('Привет, мир');
  await hands.press('Control+w');
  await hands.press('Enter');
  await expect.poll(screen).toMatch(/Привет, *Привет, /);
  await hands.press('Control+c');
  await hands.writeIn('us');
  await hands.type('echo $((6*7))');
  await hands.press('Enter');
  await expect.poll(screen).toMatch(/\^C.*42/);

  const [chat] = (await app.call('agent.listChats')) as readonly ChatRecord[];
  await app.call('agent.archive', chat?.id, true);
  const answers = () =>
    fetch(url).then(
      () => true,
      () => false,
    );
  await expect.poll(answers).toBe(false);
});
