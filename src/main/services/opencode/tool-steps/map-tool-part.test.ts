import { afterEach, expect, test } from 'vitest';
import { cpuTimeOf } from '../../../../../test/support/cpu-time.ts';
import { forgetSecret, rememberSecret } from '../../log/secrets.ts';
import { CONTEXT, engineCall } from './fixtures/engine-call.ts';
import { mapToolPart } from './map-tool-part.ts';

const SECRET = 'the-secret-of-vera';

afterEach(() => forgetSecret(SECRET));

function stepOf(tool: string, state?: Readonly<Record<string, unknown>>) {
  return mapToolPart(engineCall(tool, state), CONTEXT);
}

const running = { status: 'running' };
const failed = { status: 'error' };
const LONG = `${'word '.repeat(15)}12345 and more`;

test.each([
  ['host_browser_click', {}, 'browser', 'Нажал на элемент страницы', 'browser.click.finished'],
  ['host_ui_recap', running, 'computer', 'Итог хода', 'ui.recap'],
  ['grep', { ...failed, input: { pattern: 'a' } }, 'read', 'Ищу в файлах', 'read.grep.active'],
  ['bash', running, 'shell', 'Выполняю команду', 'shell.command.active'],
  ['bash', failed, 'shell', 'Ошибка команды', 'shell.failed'],
  ['bash', { input: { command: `\n ${LONG}` } }, 'shell', `${LONG.slice(0, 79)}…`, undefined],
  ['host_terminal_run', {}, 'computer', 'Действие на компьютере', 'host.generic'],
  [
    'host_server_stop',
    { input: { name: ' web ' } },
    'computer',
    'Остановил сервер «web»',
    'host.server_stop.named.finished web',
  ],
  ['host_server_stop', {}, 'computer', 'Остановил сервер', 'host.server_stop.finished'],
  ['host_constructor', {}, 'computer', 'Действие на компьютере', 'host.generic'],
  [
    'webfetch',
    { input: { url: `no address ${LONG}` } },
    'web',
    `Получил ${`no address ${LONG}`.slice(0, 40)}`,
    `web.url.finished ${`no address ${LONG}`.slice(0, 40)}`,
  ],
  [
    'host_browser_navigate',
    { input: { url: 'tarn-preview://1a/docs/%D0%BF%D0%BB%D0%B0%D0%BD.html?x' } },
    'browser',
    'Открыл план.html',
    'browser.url.finished план.html',
  ],
  [
    'host_browser_navigate',
    { input: { url: 'tarn-preview://1a/' } },
    'browser',
    'Открыл превью',
    'browser.page.finished',
  ],
  ['task', { ...failed, title: 'Look' }, 'agent', 'Поручаю задачу агенту', 'agent.delegating'],
  [
    'connector_notes_get_screenshot',
    { title: '' },
    'connector',
    'Вызвал Notes · get_screenshot',
    'generic.finished Notes · get_screenshot',
  ],
  [
    'skill',
    { input: { name: 'tidy' }, title: 'Loaded skill: tidy' },
    'connector',
    'Вызвал tidy',
    'generic.finished tidy',
  ],
  ['lookup', { title: 'Found it' }, 'connector', 'Found it', undefined],
])('%s %j is a "%s" step: %s', (tool, state, kind, title, label) => {
  const step = stepOf(tool, state);
  const { code, value } = step.titleLabel ?? {};
  expect([step.kind, step.title]).toEqual([kind, title]);
  expect(code && [code, value].filter(Boolean).join(' ')).toBe(label);
});

const NOTE = 'The tool call succeeded but the output was truncated. Full output saved to: /x/y';

test.each([
  [
    'webfetch',
    `text\n\n...7 lines truncated...\n\n${NOTE}\nUse it.`,
    'text\n\ntool-output-truncated',
  ],
  ['webfetch', `${NOTE}\n\nis what the page says`, `${NOTE}\n\nis what the page says`],
  ['task', '<task id="1" state="completed">\n<task_result>\nDone\n</task_result>\n</task>', 'Done'],
  ['bash', '(no output)', undefined],
  ['bash', 'get\r\n10%\r\u001b[K50%\r100%\r\nsave 1\rsave 2\r', 'get\n100%\nsave 2'],
  [
    'bash',
    '\u001b[1;31mred\u001b[0m \u001b]8;;http://a\u0007link\u001b]8;;\u001b\\\n\u001b[3',
    'red link\n',
  ],
  [
    'bash',
    '(no output)\n\n<shell_metadata>\nUser aborted the command\n</shell_metadata>',
    'Команда остановлена.',
  ],
  [
    'bash',
    'a\n<shell_metadata>\ntimeout\n</shell_metadata>\nb',
    'a\n<shell_metadata>\ntimeout\n</shell_metadata>\nb',
  ],
])('%s shows of %j what people need', (tool, output, shown) => {
  expect(stepOf(tool, { output }).details.output).toBe(shown);
});

test('an output that begins codes and never ends them holds nothing up', () => {
  const output = `${'\u001b]'.repeat(100_000)}end`;
  const read = () => expect(stepOf('bash', { output }).details.output).toBe('end');
  expect(cpuTimeOf(read)).toBeLessThan(2000);
});

test.each([
  ['The user rejected permission to use this specific tool call.', 'tool-rejected-by-user', false],
  [
    'The user has specified a rule which prevents you from using this specific tool call. Rules: []',
    'tool-denied-by-task-rules',
    false,
  ],
  ['Tool execution aborted', 'Tool execution aborted', true],
])('a command that failed with "%s" shows "%s"', (error, shown, stopped) => {
  expect(stepOf('bash', { ...failed, error }).details).toEqual({ error: shown, stopped });
});

test('no secret is shown, not even the half that a shortened title leaves', () => {
  rememberSecret(SECRET);
  const command = `${'x'.repeat(70)} ${SECRET}`;
  const output = `token: ${SECRET.slice(0, 8)}`;
  const step = stepOf('bash', { ...running, input: { command }, metadata: { output } });
  expect(step.title).toBe(`${'x'.repeat(70)} ***`);
  expect(step.details).toEqual({ command: `${'x'.repeat(70)} ***`, output: 'token: ***' });
  const written = stepOf('write', { input: { filePath: SECRET, content: SECRET } });
  expect(JSON.stringify([written.title, written.titleLabel, written.details.diff])).not.toContain(
    SECRET,
  );
});

test('four pictures are shown, and no drawing that could bring scripts', () => {
  const image = (type: string) => ({
    mime: `image/${type}`,
    url: `data:image/${type};base64,AA==`,
  });
  const attachments = ['svg+xml', 'png', 'gif', 'jpeg', 'webp', 'png'].map(image);
  expect(stepOf('read', { attachments }).details.images).toEqual(
    attachments.slice(1, 5).map(({ url }) => url),
  );
});
