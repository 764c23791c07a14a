/**
 * What each port method takes: one parser for each argument, in order. The types of the handlers
 * follow from this table, so neither can miss the other.
 */

import type { PortAnswerOf } from '../../domain/ports/port-contract.ts';
import type { SettingsDocument } from '../../domain/settings/settings-document.ts';
import type { PortFamilyName, PortMethodOf } from '../../shared/ports-api.ts';
import { ownValue } from '../../shared/unknown-values.ts';
import type { ArgumentParser, FamilyParsers } from './argument-parser.ts';
import { AGENT_ARGUMENTS } from './arguments/agent.ts';
import { AGENT_BROWSER_ARGUMENTS } from './arguments/agent-browser.ts';
import { AUTH_ARGUMENTS } from './arguments/auth.ts';
import { BALANCE_ARGUMENTS } from './arguments/balance.ts';
import { CATALOG_ARGUMENTS } from './arguments/catalog.ts';
import { DECISIONS_ARGUMENTS } from './arguments/decisions.ts';
import { FILES_ARGUMENTS } from './arguments/files.ts';
import { FOLDERS_ARGUMENTS } from './arguments/folders.ts';
import { GIT_ARGUMENTS } from './arguments/git.ts';
import { MEMORY_ARGUMENTS } from './arguments/memory.ts';
import { ONBOARDING_ARGUMENTS } from './arguments/onboarding.ts';
import { REMOTE_ARGUMENTS } from './arguments/remote.ts';
import { REMOTE_CONTROL_ARGUMENTS } from './arguments/remote-control.ts';
import { SANDBOX_ARGUMENTS } from './arguments/sandbox.ts';
import { SCHEDULED_ARGUMENTS } from './arguments/scheduled.ts';
import { SERVERS_ARGUMENTS } from './arguments/servers.ts';
import { SETTINGS_ARGUMENTS } from './arguments/settings.ts';
import { SKILLS_ARGUMENTS } from './arguments/skills.ts';
import { TERMINAL_ARGUMENTS } from './arguments/terminal.ts';
import { TRANSCRIPTION_ARGUMENTS } from './arguments/transcription.ts';
import { UPDATE_ARGUMENTS } from './arguments/update.ts';
import { USAGE_ARGUMENTS } from './arguments/usage.ts';
import { fail } from './validators/ipc-validate.ts';

export const PORT_ARGUMENTS = {
  agent: AGENT_ARGUMENTS,
  agentBrowser: AGENT_BROWSER_ARGUMENTS,
  auth: AUTH_ARGUMENTS,
  balance: BALANCE_ARGUMENTS,
  catalog: CATALOG_ARGUMENTS,
  decisions: DECISIONS_ARGUMENTS,
  files: FILES_ARGUMENTS,
  folders: FOLDERS_ARGUMENTS,
  git: GIT_ARGUMENTS,
  onboarding: ONBOARDING_ARGUMENTS,
  memory: MEMORY_ARGUMENTS,
  remote: REMOTE_ARGUMENTS,
  remoteControl: REMOTE_CONTROL_ARGUMENTS,
  sandbox: SANDBOX_ARGUMENTS,
  scheduled: SCHEDULED_ARGUMENTS,
  servers: SERVERS_ARGUMENTS,
  settings: SETTINGS_ARGUMENTS,
  skills: SKILLS_ARGUMENTS,
  terminal: TERMINAL_ARGUMENTS,
  transcription: TRANSCRIPTION_ARGUMENTS,
  update: UPDATE_ARGUMENTS,
  usage: USAGE_ARGUMENTS,
} as const satisfies { readonly [Family in PortFamilyName]: FamilyParsers<Family> };

export type ArgumentTable = {
  readonly [Family in PortFamilyName]?: {
    readonly [Method in PortMethodOf<Family>]?: readonly ArgumentParser<unknown>[];
  };
};

type PortArguments = typeof PORT_ARGUMENTS;

/** Takes the values that the method's parsers give. */
type HandlerOf<Parsers, Answer> = Parsers extends readonly unknown[]
  ? (...args: ParsedBy<Parsers>) => Promise<Answer>
  : never;

type ParsedBy<Parsers extends readonly unknown[]> = {
  -readonly [Index in keyof Parsers]: Parsers[Index] extends ArgumentParser<infer Value>
    ? Value
    : never;
};

/** The handlers of one family: one for each of its methods in the table, under its full name. */
export type PortHandlers<Family extends keyof PortArguments> = {
  readonly [Method in keyof PortArguments[Family] & string as `${Family}.${Method}`]: HandlerOf<
    PortArguments[Family][Method],
    PortAnswerOf<Family, Method>
  >;
};

export function validatePortArguments(
  method: string,
  args: readonly unknown[],
  strictLimits = true,
  table: ArgumentTable = PORT_ARGUMENTS,
  settings: SettingsDocument = {},
): unknown[] {
  const parsers = parsersOf(method, table) ?? fail('unknown method');
  if (args.length > parsers.length) return fail('too many arguments');
  const parsed = parsers.map((parse, index) => parse(args[index], strictLimits, settings));
  // A handler can tell an argument that was left out from one that was given as undefined.
  while (parsed.length > args.length && parsed.at(-1) === undefined) parsed.pop();
  return parsed;
}

function parsersOf(
  method: string,
  table: ArgumentTable,
): readonly ArgumentParser<unknown>[] | undefined {
  const dot = method.indexOf('.');
  const family = ownValue(table, method.slice(0, dot));
  return family && ownValue(family, method.slice(dot + 1));
}
