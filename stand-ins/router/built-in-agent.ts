/**
 * What the models say when nobody wrote a script: a small agent that looks around, asks how a file
 * is to be laid out, writes it and hands it over. It knows no more than the conversation and the
 * offered tools, and leaves out the steps for which it has none.
 */
import { UI_TOOL_NAMES } from '../../src/shared/ui-tools.ts';
import { type Example, exampleFor } from './built-in-examples.ts';
import { notesOnCall } from './built-in-notes.ts';
import { type BuiltInWords, wordsFor } from './built-in-words.ts';
import type { ModelAnswer, ModelMessage, ModelRequest, ModelTool, ToolCall } from './script.ts';

const FILE_NAME = /[\p{L}\d_-]+\.(?:txt|md|csv|html|json|py|js|ts|css|xml|yaml|yml)\b/iu;
const ASKS_FOR_FILE =
  /\b(?:write|create|make|save|draft|prepare)\b|напиш|созда|сдела|сохран|состав|подготов|запиш/i;
/** The application says so for a user who goes on with a task that was cut off. */
const GOES_ON = /^"?(?:continue the interrupted task|продолжи прерванную задачу)/i;
const TITLE_REQUEST = /\btitle\b|\bname conversations\b|заголов|назван/i;
/** Tools tell their failures in words only. */
const FAILURE = /^(?!<path>).*\b(?:error|failed|rejected|denied|not found)\b/i;
/** So the application tells its agents what their document tools lack. */
const LACKING = /install them with: (sudo apt install [\w .+-]+)/;
/** Engines name the argument differently. */
const PATH = /path/i;
const QUOTED = /[«"“](.+?)[»"”]/s;
/** The question tool tells each answer as "question"="answer". */
const ANSWER = /"="(.*)"/s;
/** The application asks for a chat's title in English, and quotes the task so. */
const TASK_TO_NAME = /<request>\n(.*?)\n<\/request>/s;
const TITLE_WORDS = 6;
/** What only led on to the words that a title leaves out. */
const DANGLING_END = /(?: (?:with|of|for|to|in|and|an?|the|со?|из|для|в|на|и))*[:,]?$/i;

/** The ways to see a folder, the best first: some may be missing, or fail. */
const LOOKS = [
  { tool: 'read', input: { filePath: '.' } },
  { tool: 'list', input: {} },
  { tool: 'bash', input: { command: 'ls', description: 'Lists the folder' } },
];
const ENTRIES = /<entries>\n(.*?)\n?\n\(\d+ entries\)/s;

interface Step extends ToolCall {
  readonly result: string;
}

interface Turn {
  readonly task: string;
  readonly words: BuiltInWords;
  readonly tools: readonly ModelTool[];
  /** What the agent has done since the task was given. */
  readonly steps: readonly Step[];
}

export function builtInAnswer({ messages, tools }: ModelRequest): ModelAnswer {
  const asked = messages.findLastIndex(({ role }) => role === 'user');
  const given = messages.findLast(
    ({ role, text }) => role === 'user' && !GOES_ON.test(text.trim()),
  );
  const task = (given?.text ?? '').trim().replace(/^"(.*)"$/s, '$1');
  const words = wordsFor(task);
  if (tools.length === 0) {
    const notes = notesOnCall(messages);
    if (notes !== null) return [{ say: notes }];
    const named = TASK_TO_NAME.exec(task)?.[1] ?? (isTitleRequest(messages) ? task : undefined);
    return [{ say: named === undefined ? words.standIn : titleOf(named) }];
  }

  const turn = { task, words, tools, steps: stepsIn(messages.slice(asked + 1)) };
  const example = exampleFor(task, QUOTED.exec(task)?.[1]);
  if (example?.makesDocument) {
    const told = messages.filter(({ role }) => role === 'system').map(({ text }) => text);
    const command = LACKING.exec(told.join('\n'))?.[1];
    if (command) return [{ say: words.lacking(command) }];
  }
  if (example) return goOnWith(example, turn);
  const written = turn.steps.find(({ name }) => name === 'write');
  if (written) return handOver(turn, written);
  const look = turn.steps.findLast(({ name }) => LOOKS.some(({ tool }) => tool === name));
  if (!look || FAILURE.test(look.result)) return lookAround(turn, look);

  const found = (ENTRIES.exec(look.result)?.[1] ?? look.result).trim();
  const writer = tools.find(({ name }) => name === 'write');
  if (writer && ASKS_FOR_FILE.test(task)) {
    return askThenWrite(turn, writer, freeName(FILE_NAME.exec(task)?.[0] ?? words.file, found));
  }
  const shown = found.replace(/^\..*\n?/gm, '').trim();
  const seen = shown === '' ? words.empty : words.seen(shown);
  return [{ say: writer ? `${seen}\n\n${words.suggestion}` : seen }];
}

/** One call after the other, but for those whose tools are switched off. */
function goOnWith({ start, calls, done }: Example, { words, tools, steps }: Turn): ModelAnswer {
  const last = steps.at(-1);
  if (last && FAILURE.test(last.result)) return [{ say: words.failed(last.result) }];
  const offered = calls.flatMap(({ tool, input }) => {
    const found = tools.find(({ name }) => name === tool || name.endsWith(`_${tool}`));
    return found ? [{ call: found.name, with: input }] : [];
  });
  const next = offered[steps.length];
  if (!next) return [{ say: done }];
  return last ? [next] : [{ say: start }, next];
}

function lookAround({ words, tools, steps }: Turn, failed: Step | undefined): ModelAnswer {
  const look = LOOKS.filter(({ tool }) => tools.some(({ name }) => name === tool))[steps.length];
  if (!look) return [{ say: failed ? words.failed(failed.result) : words.standIn }];
  const start = failed ? [] : [{ think: words.thought }, { say: words.look }];
  return [...start, { call: look.tool, with: look.input }];
}

function askThenWrite(turn: Turn, writer: ModelTool, file: string): ModelAnswer {
  const { words, tools, steps } = turn;
  const asked = steps.find(({ name }) => name === 'question');
  if (!asked && tools.some(({ name }) => name === 'question')) {
    const options = [words.plain, words.checklist];
    const questions = [{ header: words.header, question: words.question(file), options }];
    return [{ say: words.ask }, { call: 'question', with: { questions } }];
  }
  const content = contentOf(turn, ANSWER.exec(asked?.result ?? '')?.[1] ?? words.plain.label);
  const path = writer.inputs.find(input => PATH.test(input)) ?? 'path';
  return [{ say: words.write(file) }, { call: 'write', with: { [path]: file, content } }];
}

function handOver({ words, tools, steps }: Turn, written: Step): ModelAnswer {
  if (FAILURE.test(written.result)) return [{ say: words.failed(written.result) }];
  const path = String(Object.entries(written.input).find(([name]) => PATH.test(name))?.[1]);
  const sender = tools.find(({ name }) => UI_TOOL_NAMES.send_file.includes(name));
  if (sender && steps.at(-1) === written) return [{ call: sender.name, with: { path } }];
  return [{ say: words.done(path) }];
}

/** A layout in the user's own words is beyond this agent: it notes them down. */
function contentOf({ task, words }: Turn, layout: string): string {
  const quoted = QUOTED.exec(task)?.[1];
  const text = quoted ?? task;
  const points = text.split(/\s*[,;\n]\s*/).map(point => `- [ ] ${point}`);
  const body = layout === words.checklist.label ? points.join('\n') : text;
  const isOffered = layout === words.checklist.label || layout === words.plain.label;
  const noted = isOffered ? body : `${body}\n\n${words.wish(layout)}`;
  return quoted === undefined ? `${words.heading}\n\n${noted}\n` : noted;
}

/** This agent makes one call at a time, so calls and results come in the same order. */
function stepsIn(messages: readonly ModelMessage[]): readonly Step[] {
  const results = messages.filter(({ role }) => role === 'tool');
  return messages
    .flatMap(message => message.calls)
    .map((call, index) => ({ ...call, result: results[index]?.text ?? '' }));
}

function isTitleRequest(messages: readonly ModelMessage[]): boolean {
  return messages.some(({ role, text }) => role === 'system' && TITLE_REQUEST.test(text));
}

function titleOf(task: string): string {
  const [beforeQuote = ''] = task.split(/(?<=.)[«"“]/s);
  const words = beforeQuote.trim().split(/\s+/).slice(0, TITLE_WORDS);
  return words.join(' ').replace(DANGLING_END, '');
}

/** A file that is there already stays as it is. */
function freeName(name: string, listing: string): string {
  const [stem, extension] = name.split('.');
  let free = name;
  for (let number = 2; listing.includes(free); number += 1) free = `${stem}-${number}.${extension}`;
  return free;
}
