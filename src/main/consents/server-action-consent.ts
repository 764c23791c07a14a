import { SERVER_ENROLL_COMMAND } from '../../domain/servers/server-address.ts';
import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import type { MessageBoxOptions } from '../../shell/shell.ts';

/** What the user is asked about before something is lost on a server. */
const TEXTS = {
  router: {
    en: {
      message: (name: string) => `Revoke “${name}” access to Tarn LLM?`,
      detail:
        'Models will become unavailable on every computer using this server and for its scheduled tasks. To remove the server only from here, choose Remove from this computer.',
      button: 'Revoke access',
    },
    ru: {
      message: (name: string) => `Отозвать доступ «${name}» к Tarn LLM?`,
      detail:
        'Модели станут недоступны на всех компьютерах этого сервера и для его расписаний. Чтобы убрать сервер только отсюда, выберите «Убрать с этого компьютера».',
      button: 'Отозвать доступ',
    },
  },
  project: {
    en: {
      message: (name: string) => `Delete the project from “${name}”?`,
      detail:
        'Workspace files and the browser profile will be permanently deleted from the server. Stop project tasks and remove its schedules first. The original local copy is retained.',
      button: 'Delete',
    },
    ru: {
      message: (name: string) => `Удалить проект с «${name}»?`,
      detail:
        'Рабочие файлы и профиль браузера будут удалены с сервера без возможности восстановления. Остановите задачи проекта и удалите его расписания перед удалением. Локальная исходная копия сохранится.',
      button: 'Удалить',
    },
  },
  browser: {
    en: {
      message: (name: string) => `Delete the browser profile on “${name}”?`,
      detail:
        'Tabs, cookies and sign-ins for this project will be deleted from the server. Stop project tasks first.',
      button: 'Delete',
    },
    ru: {
      message: (name: string) => `Удалить профиль браузера на «${name}»?`,
      detail:
        'Вкладки, cookies и авторизации этого проекта будут удалены с сервера. Сначала остановите задачи проекта.',
      button: 'Удалить',
    },
  },
  workspace: {
    en: {
      message: (name: string) => `Delete the Tarn Cloud workspace ${name}?`,
      detail:
        'The container and all of its projects, files and schedules are deleted permanently, and its Tarn LLM key is revoked. Download anything you still need first.',
      button: 'Delete workspace',
    },
    ru: {
      message: (name: string) => `Удалить облачное рабочее место ${name}?`,
      detail:
        'Контейнер и все его проекты, файлы и расписания будут удалены без возможности восстановления, а его ключ Tarn LLM отозван. Сначала скачайте то, что ещё нужно.',
      button: 'Удалить рабочее место',
    },
  },
  account: {
    en: {
      message: (name: string) => `Delete “${name}” from your Tarn account?`,
      detail: `Deleting the registration revokes the server’s Tarn LLM key and removes the server from this computer. Models stop on every computer and in the server’s schedules. The VPS and its files stay. To register it again, run ${SERVER_ENROLL_COMMAND} on the VPS.`,
      button: 'Delete from account',
    },
    ru: {
      message: (name: string) => `Удалить «${name}» из аккаунта Tarn?`,
      detail: `При удалении регистрации ключ Tarn LLM будет отозван, а сервер исчезнет с этого компьютера. Модели перестанут работать на всех компьютерах и в расписаниях сервера. VPS и его файлы сохранятся. Для повторной регистрации выполните на VPS ${SERVER_ENROLL_COMMAND}.`,
      button: 'Удалить из аккаунта',
    },
  },
} as const;

export type ServerAction = keyof typeof TEXTS;

/** The first button lets it happen. */
export function serverActionConsent(
  language: 'ru' | 'en',
  name: string,
  action: ServerAction,
): MessageBoxOptions {
  const { message, detail, button } = TEXTS[action][language];
  return {
    kind: 'warning',
    title: APPLICATION_NAME,
    message: message(name),
    detail,
    buttons: [button, language === 'en' ? 'Cancel' : 'Отмена'],
    defaultButton: 1,
    cancelButton: 1,
  };
}
