/** What an agent has to know of its chat at this moment. It follows the agent's own prompt. */
import { isPlanMode } from '../../../../domain/agent/agents.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { DOCUMENT_SKILL_NAMES } from '../../../../domain/skills/skills.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type { AgentContext } from '../agent-context.ts';
import { readOnlyAgent } from '../chats/chat-agent.ts';
import { memoryScopes } from '../chats/chat-folders.ts';
import { DOCUMENTS_SERVER } from '../environment/task-tool-servers.ts';
import { engineDirectory } from './engine-directory.ts';
import { browserSection } from './sections/browser-section.ts';
import { callsNote } from './sections/calls-note.ts';
import { COMPUTER_USE_NOTE } from './sections/computer-use-note.ts';
import { documentsPrompt, documentsState } from './sections/documents-sections.ts';
import { forkNote } from './sections/fork-note.ts';
import {
  globalInstructionsSection,
  memorySections,
  readGlobalInstructions,
} from './sections/memory-sections.ts';
import { schedulesNote } from './sections/schedules-note.ts';
import { serversNote } from './sections/servers-note.ts';
import { subagentsSection, taskSettingsSection } from './sections/task-settings-section.ts';
import { TERMINAL_NOTE } from './sections/terminal-note.ts';

/** The directory is the chat's, as the engine sees it. */
export async function systemPrompt(
  context: AgentContext,
  chat: ChatRecord,
  directory: string,
): Promise<string> {
  const { options, env } = context;
  const settings = offeredSettings(context, chat.settings);
  const { tools } = settings;
  const mayAct = !readOnlyAgent(context, settings);
  const now = Date.now();
  const sections = [
    ...(await notesOfUser(context, chat)),
    `Рабочая папка задачи: ${directory} (текущая директория).`,
    settings.isolation === 'none' && 'Режим задачи: «Без изоляции».',
    forkSection(context, chat, directory),
    taskSettingsSection(settings),
    tools.documents && documentsPrompt(options.documents ? DOCUMENT_SKILL_NAMES : []),
    tools.documents && documentsNote(context, chat),
    mayAct && subagentsSection(settings, true),
    tools.browser && browserSection(settings),
    tools.computerUse && !isPlanMode(settings) && COMPUTER_USE_NOTE,
    tools.servers && mayAct && serversNote(settings, env?.driver.capabilities.id ?? null),
    tools.terminal && mayAct && TERMINAL_NOTE,
    mayAct && (await options.calls?.()) && callsNote(now),
    options.schedules && mayAct && schedulesNote(now),
    foldersSection(context, settings),
  ];
  return sections.filter(section => typeof section === 'string').join('\n\n');
}

/** What this computer doesn't have counts as switched off. */
function offeredSettings({ options, env }: AgentContext, settings: TaskSettings): TaskSettings {
  const { tools } = settings;
  // A virtual machine brings its own.
  const hasDocuments = options.documents || env?.driver.capabilities.level === 'vm';
  return {
    ...settings,
    tools: {
      ...tools,
      browser: tools.browser && options.hasBrowser,
      documents: tools.documents && Boolean(hasDocuments),
      servers: tools.servers !== false,
      terminal: tools.terminal !== false,
    },
  };
}

async function notesOfUser(
  { options: { memory, log }, env }: AgentContext,
  chat: ChatRecord,
): Promise<readonly string[]> {
  if (!memory) return [];
  const read = await readGlobalInstructions(() => memory.instructions(), log);
  const instructions = globalInstructionsSection(read);
  const shownPath = (folder: string) => env?.driver.guestPath(folder) ?? folder;
  const notes = await memorySections(memory, memoryScopes(chat), shownPath);
  return instructions === null ? notes : [instructions, ...notes];
}

/** The stored chat knows of a fork that was made a moment ago, while the given one may be older. */
function forkSection(context: AgentContext, chat: ChatRecord, directory: string): string | null {
  const fork = context.chat(chat.id)?.forkedFrom ?? chat.forkedFrom;
  if (!fork) return null;
  const { chatId, skipped } = fork;
  const title = context.chat(chatId)?.title;
  return forkNote({ title, source: workDirOf(context, chatId), directory, skipped });
}

/** A chat's work folder as the agent sees it. */
function workDirOf(context: AgentContext, chatId: string): string {
  const { env } = context;
  return env ? engineDirectory(context, env.driver, chatId).directory : context.workFolder(chatId);
}

/** Null in a virtual machine, whose tools are always ready. */
function documentsNote({ options, env }: AgentContext, chat: ChatRecord): string | null {
  const { documents } = options;
  if (!documents || env?.driver.capabilities.level === 'vm') return null;
  const registered = env?.mcpByDirectory.get(env.dirs.get(chat.id) ?? '');
  const hasToolServer = registered
    ? registered.has(DOCUMENTS_SERVER)
    : !env || Object.hasOwn(env.mcp, DOCUMENTS_SERVER);
  return documentsState(documents, hasToolServer);
}

function foldersSection({ env }: AgentContext, { folders }: TaskSettings): string | null {
  if (!env || folders.length === 0) return null;
  const lines = folders.map(({ path, mode }) => {
    const access = mode === 'rw' ? 'чтение и запись' : 'только чтение';
    return `- ${env.driver.guestPath(path) ?? path} (${access}) ← ${path}`;
  });
  return ['Доступные папки:', ...lines].join('\n');
}
