/** How chips and other screens name the settings of a task. */
import { networkModeForUi } from '../../domain/tasks/task-defaults.ts';
import type { ApprovalMode, Isolation, TaskNetwork } from '../../domain/tasks/task-settings.ts';
import type { Translator } from '../texts/translator.ts';

/** The key of each mode's title; with ".desc" that of its description. */
export const NETWORK_TEXTS = {
  'router-only': 'network.routerOnly',
  allowlist: 'network.allowlist',
  full: 'network.full',
} as const;

export const APPROVAL_TEXTS = {
  always: 'approvals.always',
  'auto-read': 'approvals.autoRead',
  auto: 'approvals.auto',
} as const;

export function settingLabel(name: string, value: string): string {
  return `${name}: ${value}`;
}

export function isolationShortLabel(t: Translator, level: Isolation): string {
  return t(`isolation.${level}.short`);
}

export function networkLabel(t: Translator, network: TaskNetwork, withCount = true): string {
  const title = t(NETWORK_TEXTS[networkModeForUi(network.mode)]);
  return withCount && network.mode === 'allowlist'
    ? `${title} (${network.allowlist.length})`
    : title;
}

export function approvalsLabel(t: Translator, mode: ApprovalMode): string {
  return t(APPROVAL_TEXTS[mode]);
}

export function modelChipLabel(t: Translator, name: string | null, level: string | null): string {
  const model = settingLabel(t('composer.model'), name || '—');
  return level ? `${model} · ${settingLabel(t('composer.reasoningLevel'), level)}` : model;
}
