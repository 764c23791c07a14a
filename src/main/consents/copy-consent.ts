import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { type NamedServer, serverNameIn } from '../../domain/servers/server-names.ts';
import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import type { MessageBoxOptions } from '../../shell/shell.ts';

const SOURCES_SHOWN = 8;
const SOURCES_LENGTH_MAX = 16_000;

const TEXTS = {
  ru: {
    message: (name: string) => `Скопировать файлы проекта на сервер «${name}»?`,
    detail:
      'Сервер получит копии. Исходные папки останутся без изменений и не будут синхронизироваться. Скачивание создаст новую папку.',
    buttons: ['Скопировать на сервер', 'Отмена'],
  },
  en: {
    message: (name: string) => `Copy project files to ${name}?`,
    detail:
      'The server receives copies. Your original folders stay unchanged and are not synchronized. Downloading creates a new folder.',
    buttons: ['Copy to server', 'Cancel'],
  },
} as const;

/** Asks before folders of this computer are copied to a server. The first button allows it. */
export function copyConsent(
  language: 'ru' | 'en',
  server: NamedServer & Pick<RemoteConnectionInfo, 'address'>,
  sources: readonly string[],
): MessageBoxOptions {
  const { message, detail, buttons } = TEXTS[language];
  const others = sources.length - SOURCES_SHOWN;
  const shown = sources.slice(0, SOURCES_SHOWN).join('\n').slice(0, SOURCES_LENGTH_MAX);
  const folders = others > 0 ? `${shown}\n+${others}` : shown;
  return {
    kind: 'question',
    title: APPLICATION_NAME,
    message: message(serverNameIn(language, server)),
    detail: [folders, server.address, detail].join('\n\n'),
    buttons,
    defaultButton: 1,
    cancelButton: 1,
  };
}
