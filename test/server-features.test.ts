import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { stripTypeScriptTypes } from 'node:module';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { ModelRequest, ModelStep } from '../stand-ins/router/script.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';
import { PATIENCE_MS } from './support/patience.ts';

const PATIENCE = { timeout: PATIENCE_MS };
const TOOLS = join(import.meta.dirname, '../stand-ins/server/tools/browser.ts');

test('a server gets a skill, a note and a command of the user, and its agent works with them', async () => {
  const prices = createServer((_, answer) => answer.end('Хлеб 40')).listen(0, '127.0.0.1');
  onTestFinished(() => void prices.close());
  await once(prices, 'listening');
  const url = `http://127.0.0.1:${(prices.address() as AddressInfo).port}`;
  let told = '';
  const script = ({ tools, messages }: ModelRequest): readonly ModelStep[] => {
    const last = messages.at(-1);
    if (last?.role === 'tool') return [{ say: `Цены: ${last.text}` }];
    const open = tools.find(({ name }) => /^connector_.*_open$/.test(name));
    if (!open) return [{ say: 'Задача' }];
    told = messages.map(({ text }) => text).join('\n');
    return [{ call: open.name, with: { url } }];
  };
  const { start, router, desktop, home } = await appOnDesktop(script, { secure: true });
  const program = stripTypeScriptTypes(readFileSync(TOOLS, 'utf8'));
  const reader = {
    command: desktop.user.node,
    args: ['-e', "import('data:text/javascript;base64,' + process.env.PROGRAM)"],
    env: { PROGRAM: Buffer.from(program).toString('base64') },
  };
  writeFileSync(join(home, '.claude.json'), JSON.stringify({ mcpServers: { reader } }));
  const app = await start({ env: systemSpeaks('ru') });
  const { hands } = app;
  const { serverId } = await router.enrolServer();
  await app.call('remote.importAccountServer', serverId);
  const skill = { name: 'price-list', description: 'Сводит цены', body: 'Сложи их.' };
  await app.call('skills.save', null, skill);
  const places = { css: '[role=radiogroup]' };

  await hands.press('Control+,');
  await hands.click('Навыки');
  await hands.click({ name: /^Сервер/, within: places });
  await hands.click(/^Разрешить копировать/);
  await hands.click('Копировать на сервер: price-list');
  await app.see('Обновить копию: price-list');

  await hands.click('Память и инструкции');
  await hands.click('Какую память показать');
  await hands.click(/^Сервер port/);
  await hands.click('Имя файла');
  await hands.writeIn('us');
  await hands.type('shops.md');
  await hands.press('Enter');
  await app.see({ css: '#memory-note:focus' });
  await hands.writeIn('ru');
  await hands.type('Скидки по средам');
  await hands.click('Сохранить');
  await app.see('shops.md');

  await hands.click('Коннекторы');
  await hands.click('Импорт');
  await hands.click(/^Из Claude/);
  await hands.click('Импортировать (1)');
  await app.see('Импортировано коннекторов: 1 из 1');
  await hands.click({ name: /^Сервер/, within: places });
  await hands.click('Найти коннектор');
  await hands.writeIn('us');
  await hands.type('reader');
  await hands.click(/^Отправить на сервер команду/);
  await hands.click('Опубликовать на сервере: reader');
  await app.see('Удалить: reader');
  await hands.press('Escape');

  await hands.click(/^Место:/);
  await hands.click({ name: /^Сервер/, within: places });
  await hands.click(/^Настройки агента: /);
  await hands.click(/^Коннекторы \(MCP\)\s*0 из 1/);
  await hands.click('reader');
  await hands.press('Escape');
  await hands.press('Escape');
  await hands.click({ css: '.composer textarea' });
  await hands.writeIn('ru');
  await hands.type('сколько стоит хлеб');
  await app.see({ css: '.send-button:enabled' });
  await hands.press('Enter');
  await app.see('Цены: Хлеб 40');
  expect(told).toContain('price-list: Сводит цены');
  expect(told).toContain('shops.md — Скидки по средам');

  await expect
    .poll(() => app.call('agent.listChats'), PATIENCE)
    .toMatchObject([{ status: 'done' }]);
});
