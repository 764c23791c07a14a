/** Where the programs of a chat run that the user or other services start: in the environment of its agent. */
import { realpath } from 'node:fs/promises';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { isListed } from '../../../../domain/chats/chat-rules.ts';
import type { SandboxDriver, TerminalLaunch } from '../../sandbox/sandbox-driver.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentEnvironment } from '../environment/agent-environment.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import type { AgentPrompt } from '../prompt/agent-prompt.ts';
import { grantedProjectFolder } from './chat-folders.ts';

export interface PreviewPlace {
  readonly driver: SandboxDriver;
  /** As the environment sees it. */
  readonly guestFolder: string;
  /** Its real path; null when this computer can't see it. */
  readonly hostFolder: string | null;
  /** Another one means that the environment was replaced. */
  readonly environment: string;
}

export class ChatPlaces {
  readonly #context: AgentContext;
  readonly #prompt: Pick<AgentPrompt, 'directoryOf'>;
  readonly #environment: Pick<AgentEnvironment, 'assertEnvironmentFor' | 'ensure'>;
  readonly #ids = new WeakMap<RunningEnvironment, string>();
  #counted = 0;

  constructor(
    context: AgentContext,
    prompt: Pick<AgentPrompt, 'directoryOf'>,
    environment: Pick<AgentEnvironment, 'assertEnvironmentFor' | 'ensure'>,
  ) {
    this.#context = context;
    this.#prompt = prompt;
    this.#environment = environment;
  }

  async terminalCommand(chatId: string): Promise<TerminalLaunch> {
    const chat = this.#chat(chatId);
    const env = await this.#environmentOf(chat);
    const { driver } = env;
    if (!driver.terminal) throw new Error(`no terminal for the ${driver.capabilities.id} sandbox`);
    return driver.terminal(await this.#folderOf(env, chatId));
  }

  async previewServerPlace(chatId: string): Promise<PreviewPlace> {
    const chat = this.#chat(chatId);
    if (!isListed(chat)) throw new Error('chat-archived-or-deleted');
    const env = await this.#environmentOf(chat);
    const guestFolder = await this.#folderOf(env, chatId);
    const onHost = env.driver.hostPath(guestFolder);
    const hostFolder = onHost === null ? null : await realpath(onHost).catch(() => null);
    this.#context.assertCurrent(env);
    return { driver: env.driver, guestFolder, hostFolder, environment: this.#idOf(env) };
  }

  #chat(chatId: string): ChatRecord {
    this.#context.assertLocalChat(chatId);
    const chat = this.#context.chat(chatId);
    if (!chat) throw new Error('unknown chat');
    return chat;
  }

  async #environmentOf(chat: ChatRecord): Promise<RunningEnvironment> {
    const { env } = this.#context;
    // Its task must not lose the environment, whatever a new one would be made for by now.
    if (env?.dirs.has(chat.id) && this.#context.isChatBusy(chat.id)) return env;
    this.#environment.assertEnvironmentFor(chat);
    return this.#environment.ensure(chat.settings, chat.id);
  }

  async #folderOf(env: RunningEnvironment, chatId: string): Promise<string> {
    const chat = this.#chat(chatId);
    const project = grantedProjectFolder(chat);
    const folder =
      (project === null ? null : env.driver.guestPath(project)) ??
      (await this.#prompt.directoryOf(env, chatId));
    this.#context.assertCurrent(env);
    return folder;
  }

  #idOf(env: RunningEnvironment): string {
    const known = this.#ids.get(env);
    if (known !== undefined) return known;
    this.#counted += 1;
    const id = `env-${this.#counted}`;
    this.#ids.set(env, id);
    return id;
  }
}
