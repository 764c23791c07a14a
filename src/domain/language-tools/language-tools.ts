/** Which language servers a task's engine may run and fetch, and how a chat shows them. */

import { equal } from '../../shared/unknown-values.ts';
import type { LanguageServerConsent } from '../settings/settings-document.ts';
import type { LanguageTools, TaskSettings } from '../tasks/task-settings.ts';
import {
  isDownloadable,
  KNOWN_LANGUAGE_SERVERS,
  type KnownLanguageServer,
  serversForExtensions,
} from './known-language-servers.ts';

export const DEFAULT_LANGUAGE_TOOLS: LanguageTools = {
  lspEnabled: true,
  formattersEnabled: false,
  autoDownload: true,
  servers: [],
  formatters: [],
};

export const NO_LANGUAGE_CONSENT: LanguageServerConsent = { allowed: [], declined: [] };

export function languageToolsOf(settings: TaskSettings): LanguageTools {
  return settings.languageTools ?? DEFAULT_LANGUAGE_TOOLS;
}

/** Whether both do the same; what is absent stands for the default. */
export function sameLanguageTools(
  one: LanguageTools = DEFAULT_LANGUAGE_TOOLS,
  other: LanguageTools = DEFAULT_LANGUAGE_TOOLS,
): boolean {
  return equal({ autoDownload: true, ...one }, { autoDownload: true, ...other });
}

/** In the form for a server, which decides itself what it downloads. */
export function portableLanguageTools(tools: LanguageTools): Omit<LanguageTools, 'autoDownload'> {
  const { lspEnabled, formattersEnabled, servers, formatters } = tools;
  return { lspEnabled, formattersEnabled, servers, formatters };
}

type EngineServer =
  | { readonly disabled: true }
  | { readonly command: readonly string[]; readonly extensions: readonly string[] };

interface EngineFormatter {
  readonly disabled: false;
  readonly command?: readonly string[];
  readonly extensions?: readonly string[];
}

/** Two sections of the engine's configuration; true stands for all that it brings itself. */
export interface LanguageToolsConfig {
  readonly lsp: boolean | Readonly<Record<string, EngineServer>>;
  readonly formatter: boolean | Readonly<Record<string, EngineFormatter>>;
}

export function languageToolsConfig(
  tools: LanguageTools,
  heldBack: readonly string[] = [],
): LanguageToolsConfig {
  return {
    lsp: tools.lspEnabled && (serversConfig(tools.servers, heldBack) ?? true),
    formatter: tools.formattersEnabled && (formattersConfig(tools.formatters) ?? true),
  };
}

function serversConfig(
  servers: LanguageTools['servers'],
  heldBack: readonly string[],
): Readonly<Record<string, EngineServer>> | null {
  if (servers.length + heldBack.length === 0) return null;
  const own = servers.map(
    ({ id, command, extensions }) =>
      [id, { command: [...command], extensions: [...extensions] }] as const,
  );
  const ownIds = new Set(servers.map(({ id }) => id));
  const disabled = heldBack
    .filter(id => !ownIds.has(id))
    .map(id => [id, { disabled: true }] as const);
  return Object.fromEntries<EngineServer>([...disabled, ...own]);
}

function formattersConfig(
  formatters: LanguageTools['formatters'],
): Readonly<Record<string, EngineFormatter>> | null {
  if (formatters.length === 0) return null;
  return Object.fromEntries(
    formatters.map(({ id, command, extensions }) => [
      id,
      {
        disabled: false,
        ...(command && { command: [...command] }),
        ...(extensions.length > 0 && { extensions: [...extensions] }),
      },
    ]),
  );
}

/**
 * What the engine may download: nothing, only servers that the user allowed, any, or nothing because
 * its sandbox has no way to fetch.
 */
export type LanguageDownloadPolicy = 'off' | 'ask' | 'auto' | 'no-network';

export function languageDownloadPolicy(settings: TaskSettings): LanguageDownloadPolicy {
  const { lspEnabled, autoDownload } = languageToolsOf(settings);
  if (!lspEnabled || autoDownload === false) return 'off';
  if (settings.isolation === 'none') return settings.approvals === 'auto' ? 'auto' : 'ask';
  const { mode } = settings.network;
  return mode === 'off' || mode === 'router-only' ? 'no-network' : 'auto';
}

export type IsInstalled = (server: KnownLanguageServer) => boolean;

/** The ids of the servers that the engine must not start, because it would download them first. */
export function heldBackServers(
  settings: TaskSettings,
  { allowed }: LanguageServerConsent,
  isInstalled: IsInstalled,
): readonly string[] {
  if (settings.isolation !== 'none' || !languageToolsOf(settings).lspEnabled) return [];
  const policy = languageDownloadPolicy(settings);
  if (policy === 'auto') return [];
  return KNOWN_LANGUAGE_SERVERS.filter(isDownloadable)
    .filter(server => !(policy === 'ask' && allowed.includes(server.id)) && !isInstalled(server))
    .map(({ id }) => id);
}

/** What a server is for a chat; "ask" waits for the user's word on its download. */
export type LanguageState =
  | 'running'
  | 'installed'
  | 'needs-toolchain'
  | 'will-download'
  | 'needs-network'
  | 'off'
  | 'ask'
  | 'declined';

interface LanguageSituation {
  readonly policy: LanguageDownloadPolicy;
  readonly running: boolean;
  readonly installed: boolean;
  readonly consent: LanguageServerConsent;
}

function languageStateOf(
  server: KnownLanguageServer,
  { policy, running, installed, consent }: LanguageSituation,
): LanguageState {
  if (running) return 'running';
  if (installed) return 'installed';
  if (!isDownloadable(server)) return 'needs-toolchain';
  switch (policy) {
    case 'auto':
      return 'will-download';
    case 'no-network':
      return 'needs-network';
    case 'off':
      return 'off';
    case 'ask':
      if (consent.allowed.includes(server.id)) return 'will-download';
      return consent.declined.includes(server.id) ? 'declined' : 'ask';
  }
}

/** One language of a chat's folders. */
export interface LanguageView
  extends Pick<KnownLanguageServer, 'id' | 'language' | 'program' | 'source' | 'requires'> {
  readonly state: LanguageState;
}

/** What serves a chat at the moment. */
export interface LanguageToolStatus {
  /** Whether the engine runs for the chat. */
  readonly running: boolean;
  /** The language servers that the engine runs. */
  readonly lsp: readonly { readonly id: string; readonly root: string; readonly status: string }[];
  readonly formatters: readonly {
    readonly name: string;
    readonly enabled: boolean;
    readonly extensions: readonly string[];
  }[];
  /** Those of the chat's folders. */
  readonly languages: readonly LanguageView[];
}

export interface LanguagesOfChat {
  readonly settings: TaskSettings;
  /** The ids of the servers that the engine runs. */
  readonly running: readonly string[];
  /** Of the files in the chat's folders. */
  readonly extensions: ReadonlySet<string>;
  readonly consent: LanguageServerConsent;
  /** On this computer; a sandbox doesn't see it. */
  readonly isInstalled: IsInstalled;
}

export function languageViews(chat: LanguagesOfChat): readonly LanguageView[] {
  const { settings, consent } = chat;
  const policy = languageDownloadPolicy(settings);
  return serversForExtensions(chat.extensions).map(server => {
    const { id, language, program, source, requires } = server;
    const state = languageStateOf(server, {
      policy,
      running: chat.running.includes(id),
      installed: settings.isolation === 'none' && chat.isInstalled(server),
      consent,
    });
    return { id, language, program, source, ...(requires && { requires }), state };
  });
}
