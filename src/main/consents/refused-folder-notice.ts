import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import type { MessageBoxOptions } from '../../shell/shell.ts';

const TEXTS = {
  ru: {
    message: 'Эту папку нельзя выдать агенту',
    detail: `В ней лежат данные самого ${APPLICATION_NAME}. Выберите папку внутри неё.`,
  },
  en: {
    message: 'This folder cannot be given to the agent',
    detail: `It contains the data of ${APPLICATION_NAME} itself. Choose a folder inside it.`,
  },
} as const;

export function refusedFolderNotice(language: 'ru' | 'en'): MessageBoxOptions {
  return { kind: 'info', title: APPLICATION_NAME, ...TEXTS[language], buttons: ['OK'] };
}
