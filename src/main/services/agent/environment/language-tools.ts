/** Which language tools serve a chat, and the language servers that engines have downloaded. */
import { dirname } from 'node:path';
import {
  type LanguageToolStatus,
  type LanguageView,
  languageViews,
} from '../../../../domain/language-tools/language-tools.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  clearLanguageServerCache,
  languageServerCacheSize,
} from '../../opencode/language-servers/downloaded-servers.ts';
import {
  type LanguageServerRoot,
  languageServerRoots,
} from '../../opencode/language-servers/language-server-roots.ts';
import { projectExtensions } from '../../opencode/language-servers/project-extensions.ts';
import { readLanguageToolStatus } from '../../opencode/runtime/language-tool-status.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentPrompt } from '../prompt/agent-prompt.ts';
import type { AgentEnvironment } from './agent-environment.ts';

export class ChatLanguageTools {
  readonly #context: AgentContext;
  readonly #prompt: Pick<AgentPrompt, 'directoryOf'>;
  readonly #environment: Pick<AgentEnvironment, 'languageInventory'>;

  constructor(
    context: AgentContext,
    prompt: Pick<AgentPrompt, 'directoryOf'>,
    environment: Pick<AgentEnvironment, 'languageInventory'>,
  ) {
    this.#context = context;
    this.#prompt = prompt;
    this.#environment = environment;
  }

  async status(chatId: string): Promise<LanguageToolStatus> {
    this.#context.assertLocalChat(chatId);
    const { env, chatToSession } = this.#context;
    if (!env || !chatToSession.has(chatId)) {
      const languages = await this.#languagesOf(chatId, []);
      return { running: false, lsp: [], formatters: [], languages };
    }
    const directory = await this.#prompt.directoryOf(env, chatId);
    const tools = await readLanguageToolStatus(env.runtime.client, directory);
    this.#context.assertCurrent(env);
    const running = tools.lsp.map(({ id }) => id);
    return { ...tools, languages: await this.#languagesOf(chatId, running) };
  }

  /** In bytes. */
  cacheSize(): Promise<number> {
    return languageServerCacheSize(this.#caches());
  }

  /** Leaves what was used since, when a time is given. Tells how many servers it has removed. */
  async clearCache(unusedForMs = 0): Promise<number> {
    const isBusy = () => this.#context.options.store.busyChats().length > 0;
    if (isBusy()) throw new VerdalError('language-servers-busy');
    try {
      return await clearLanguageServerCache(this.#caches(), { isBusy, unusedForMs });
    } finally {
      this.#environment.languageInventory().invalidate();
    }
  }

  async #languagesOf(chatId: string, running: readonly string[]): Promise<readonly LanguageView[]> {
    const chat = this.#context.chat(chatId);
    if (!chat) return [];
    const { settings } = chat;
    const folders = [this.#context.workFolder(chatId), ...settings.folders.map(({ path }) => path)];
    return languageViews({
      settings,
      running,
      extensions: await projectExtensions(folders),
      consent: this.#context.options.languageConsent(),
      isInstalled: this.#environment.languageInventory().installed,
    });
  }

  #caches(): readonly LanguageServerRoot[] {
    return languageServerRoots(dirname(this.#context.options.workRoot)).all;
  }
}
