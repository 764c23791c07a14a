/**
 * What the models say when nobody wrote a script: a small agent that looks around, writes the file
 * it was asked for and tells so. It knows no more than the conversation and the offered tools.
 */
import type { ModelAnswer, ModelMessage, ModelRequest, ModelTool } from './script.ts';

const FILE_NAME = /[\p{L}\d_-]+\.(?:txt|md|csv|html|json|py|js|ts|css|xml|yaml|yml)\b/iu;
const ASKS_FOR_FILE =
  /\b(?:write|create|make|save|draft|prepare)\b|напиш|созда|сдела|сохран|состав|подготов|запиш/i;
const TITLE_REQUEST = /\btitle\b|заголов|назван/i;
/** Tools tell their failures in words only. */
const FAILURE = /^(?!<path>).*\b(?:error|failed|rejected|denied)\b/i;
/** Engines name the argument differently. */
const PATH = /path/i;
const TITLE_WORDS = 6;

/** The ways to see a folder, the best first: some may be missing, or fail. */
const LOOKS = [
  { tool: 'read', input: { filePath: '.' } },
  { tool: 'list', input: {} },
  { tool: 'bash', input: { command: 'ls', description: 'Lists the folder' } },
];
const ENTRIES = /<entries>\n(.*?)\n\n/s;

const WORDS = {
  en: {
    look: 'I look at what is in the folder.',
    write: (file: string) => `Now I write ${file}.`,
    done: (file: string) => `Done: ${file} is in the folder.`,
    failed: (reason: string) => `That did not work: ${reason}`,
    seen: (files: string) => `This is what I found in the folder:\n\n${files}`,
    content: (task: string) => `# Your task\n\n${task}\n`,
    file: 'note.md',
    standIn:
      'I am the stand-in for a model: I can list a folder and write a small file. Set up a real model to do more.',
  },
  ru: {
    look: 'Смотрю, что есть в папке.',
    write: (file: string) => `Теперь записываю ${file}.`,
    done: (file: string) => `Готово: файл ${file} лежит в папке.`,
    failed: (reason: string) => `Не получилось: ${reason}`,
    seen: (files: string) => `Вот что я вижу в папке:\n\n${files}`,
    content: (task: string) => `# Ваша задача\n\n${task}\n`,
    file: 'заметка.md',
    standIn:
      'Я заменяю настоящую модель: умею показать папку и записать небольшой файл. Для большего подключите настоящую модель.',
  },
};

export function builtInAnswer({ messages, tools }: ModelRequest): ModelAnswer {
  const asked = messages.findLastIndex(({ role }) => role === 'user');
  const task = (messages[asked]?.text ?? '').trim().replace(/^"(.*)"$/s, '$1');
  const words = /[а-яё]/i.test(task) ? WORDS.ru : WORDS.en;
  if (tools.length === 0)
    return [{ say: isTitleRequest(messages) ? titleOf(task) : words.standIn }];

  const since = messages.slice(asked + 1);
  const calls = since.flatMap(message => message.calls);
  const result = since.findLast(({ role }) => role === 'tool')?.text ?? '';
  const failed = FAILURE.test(result);

  const written = calls.find(({ name }) => name === 'write');
  if (written) {
    const [, file] = Object.entries(written.input).find(([name]) => PATH.test(name)) ?? [];
    return [{ say: failed ? words.failed(result) : words.done(String(file)) }];
  }
  if (calls.length === 0 || failed) {
    const offered = LOOKS.filter(({ tool }) => tools.some(({ name }) => name === tool));
    const look = offered[calls.length];
    if (!look) return [{ say: failed ? words.failed(result) : words.standIn }];
    const start = calls.length === 0 ? [{ think: words.look }, { say: words.look }] : [];
    return [...start, { call: look.tool, with: look.input }];
  }
  const found = ENTRIES.exec(result)?.[1] ?? result;
  const writer = tools.find(({ name }) => name === 'write');
  if (!writer || !ASKS_FOR_FILE.test(task)) return [{ say: words.seen(found) }];
  const file = freeName(FILE_NAME.exec(task)?.[0] ?? words.file, found);
  const content = /[«"“](.+?)[»"”]/s.exec(task)?.[1] ?? words.content(task);
  return [{ say: words.write(file) }, { call: 'write', with: writing(writer, file, content) }];
}

function isTitleRequest(messages: readonly ModelMessage[]): boolean {
  return messages.some(({ role, text }) => role === 'system' && TITLE_REQUEST.test(text));
}

function titleOf(task: string): string {
  return task.split(/\s+/).slice(0, TITLE_WORDS).join(' ');
}

/** A file that is there already stays as it is. */
function freeName(name: string, listing: string): string {
  const [stem, extension] = name.split('.');
  let free = name;
  for (let number = 2; listing.includes(free); number += 1) free = `${stem}-${number}.${extension}`;
  return free;
}

function writing({ inputs }: ModelTool, file: string, content: string) {
  return { [inputs.find(input => PATH.test(input)) ?? 'path']: file, content };
}
