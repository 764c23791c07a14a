import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import type { MessageBoxOptions } from '../../shell/shell.ts';
import type { FallbackWarning } from '../services/sandbox/isolation-levels.ts';

const DETAIL_MAX = 800;

const TEXTS = {
  ru: {
    message: 'Продолжить в песочнице процесса?',
    loss: 'Виртуальная машина (WSL) недоступна. Песочница процесса ограничивает запись и позволяет агенту читать ваши файлы.',
    'egress-advisory':
      'Песочница процесса не может принудительно применить запрошенные ограничения сети.',
    buttons: ['Продолжить', 'Отмена'],
  },
  en: {
    message: 'Continue in the process sandbox?',
    loss: 'The virtual machine (WSL) is unavailable. The process sandbox confines writes and allows the agent to read your files.',
    'egress-advisory': 'The process sandbox cannot enforce the requested network restrictions.',
    buttons: ['Continue', 'Cancel'],
  },
} as const;

/** Asks whether a task may run with less isolation than it wants. The first button allows it. */
export function fallbackConsent(
  language: 'ru' | 'en',
  problem: string,
  warning?: FallbackWarning,
): MessageBoxOptions {
  const texts = TEXTS[language];
  return {
    kind: 'warning',
    title: APPLICATION_NAME,
    message: texts.message,
    detail: [texts.loss, warning && texts[warning], problem]
      .filter(Boolean)
      .join(' ')
      .slice(0, DETAIL_MAX),
    buttons: texts.buttons,
    defaultButton: 0,
    cancelButton: 1,
    widensAccess: true,
  };
}
