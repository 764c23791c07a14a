/**
 * Every text of the screens, in one file for each area. A new text is one entry with both languages.
 * The areas stay apart because joining thousands of texts into one object would hold up every
 * window that starts.
 */

import { TOOL_TITLES_TEXTS } from '../../domain/chats/tool-title-texts.ts';
import { ACCOUNT_TEXTS } from './areas/account.ts';
import { ACTIVITY_TEXTS } from './areas/activity.ts';
import { BROWSER_TEXTS } from './areas/browser.ts';
import { CALLS_TEXTS } from './areas/calls.ts';
import { CHANGES_AND_GIT_TEXTS } from './areas/changes-and-git.ts';
import { CHAT_TEXTS } from './areas/chat.ts';
import { CHAT_LISTS_TEXTS } from './areas/chat-lists.ts';
import { COMMON_TEXTS } from './areas/common.ts';
import { COMPOSER_TEXTS } from './areas/composer.ts';
import { COMPUTERS_TEXTS } from './areas/computers.ts';
import { DECISIONS_TEXTS } from './areas/decisions.ts';
import { DOWNLOADS_TEXTS } from './areas/downloads.ts';
import { FILES_TEXTS } from './areas/files.ts';
import { LANGUAGE_TOOLS_TEXTS } from './areas/language-tools.ts';
import { MEMORY_TEXTS } from './areas/memory.ts';
import { MODELS_AND_USAGE_TEXTS } from './areas/models-and-usage.ts';
import { ONBOARDING_TEXTS } from './areas/onboarding.ts';
import { ONBOARDING_PERMISSIONS_TEXTS } from './areas/onboarding-permissions.ts';
import { PREVIEW_SERVERS_TEXTS } from './areas/preview-servers.ts';
import { PROJECTS_TEXTS } from './areas/projects.ts';
import { RECORDED_CALLS_TEXTS } from './areas/recorded-calls.ts';
import { SANDBOX_TEXTS } from './areas/sandbox.ts';
import { SCHEDULES_TEXTS } from './areas/schedules.ts';
import { SERVER_JOBS_TEXTS } from './areas/server-jobs.ts';
import { SERVER_UPDATES_TEXTS } from './areas/server-updates.ts';
import { SERVERS_TEXTS } from './areas/servers.ts';
import { SETTINGS_TEXTS } from './areas/settings.ts';
import { SETTINGS_AGENTS_TEXTS } from './areas/settings-agents.ts';
import { SETTINGS_CONNECTORS_TEXTS } from './areas/settings-connectors.ts';
import { SETTINGS_ISOLATION_TEXTS } from './areas/settings-isolation.ts';
import { SKILLS_TEXTS } from './areas/skills.ts';
import { TASK_ACCESS_TEXTS } from './areas/task-access.ts';
import { TERMINALS_TEXTS } from './areas/terminals.ts';

export type UiLanguage = 'ru' | 'en';

export const TEXT_AREAS = [
  COMMON_TEXTS,
  ACCOUNT_TEXTS,
  COMPOSER_TEXTS,
  LANGUAGE_TOOLS_TEXTS,
  MODELS_AND_USAGE_TEXTS,
  TASK_ACCESS_TEXTS,
  TOOL_TITLES_TEXTS,
  CHAT_TEXTS,
  CHAT_LISTS_TEXTS,
  ACTIVITY_TEXTS,
  FILES_TEXTS,
  CHANGES_AND_GIT_TEXTS,
  BROWSER_TEXTS,
  PREVIEW_SERVERS_TEXTS,
  SANDBOX_TEXTS,
  TERMINALS_TEXTS,
  PROJECTS_TEXTS,
  MEMORY_TEXTS,
  SKILLS_TEXTS,
  SETTINGS_TEXTS,
  SETTINGS_AGENTS_TEXTS,
  SETTINGS_CONNECTORS_TEXTS,
  SETTINGS_ISOLATION_TEXTS,
  SCHEDULES_TEXTS,
  DECISIONS_TEXTS,
  ONBOARDING_TEXTS,
  ONBOARDING_PERMISSIONS_TEXTS,
  COMPUTERS_TEXTS,
  SERVERS_TEXTS,
  SERVER_UPDATES_TEXTS,
  SERVER_JOBS_TEXTS,
  DOWNLOADS_TEXTS,
  CALLS_TEXTS,
  RECORDED_CALLS_TEXTS,
] as const;

export type TextKey = KeyOf<(typeof TEXT_AREAS)[number]>;

type KeyOf<Texts> = Texts extends unknown ? keyof Texts : never;
type AreaTexts = Readonly<Record<string, Readonly<Record<UiLanguage, string>>>>;

const AREAS: readonly AreaTexts[] = TEXT_AREAS;

export function textOf(language: UiLanguage, key: string): string | undefined {
  const area = AREAS.find(texts => Object.hasOwn(texts, key));
  return area?.[key]?.[language];
}
