/** Shows what a page of the web asks, in a box before the window in which it stands. */
import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import type { DesktopShell } from '../../shell/shell.ts';
import type { AskInWindow, PageDialog } from '../services/agent-browser/page-dialogs.ts';

const TEXTS = {
  ru: {
    says: (host: string) => `Страница ${host} сообщает:`,
    leave: 'Покинуть страницу? Введённые на ней данные могут пропасть.',
    accept: 'ОК',
    leaveButton: 'Покинуть',
    decline: 'Отмена',
    silence: 'Больше не спрашивать',
  },
  en: {
    says: (host: string) => `The page ${host} says:`,
    leave: 'Leave the page? What you have entered there may be lost.',
    accept: 'OK',
    leaveButton: 'Leave',
    decline: 'Cancel',
    silence: 'Stop asking',
  },
};

export function askForPage(
  shell: Pick<DesktopShell, 'messageBox' | 'askText'>,
  language: () => string,
): AskInWindow {
  return async (window, dialog) => {
    const texts = language() === 'ru' ? TEXTS.ru : TEXTS.en;
    const message = texts.says(placeOf(dialog));
    if (dialog.kind === 'prompt') {
      const text = await shell.askText(
        {
          title: APPLICATION_NAME,
          message: `${message}\n\n${dialog.message}`,
          text: dialog.text,
          accept: texts.accept,
          cancel: texts.decline,
        },
        window,
      );
      if (text !== null) return { text };
      // The field leaves no room for the button that would end a page's endless questions.
      return dialog.again ? 'silence' : 'decline';
    }
    const leaves = dialog.kind === 'beforeunload';
    const answers = [
      { label: leaves ? texts.leaveButton : texts.accept, answer: {} },
      ...(dialog.kind === 'alert' ? [] : [{ label: texts.decline, answer: 'decline' as const }]),
      ...(dialog.again ? [{ label: texts.silence, answer: 'silence' as const }] : []),
    ];
    const button = await shell.messageBox(
      {
        kind: dialog.kind === 'alert' ? 'info' : 'question',
        title: APPLICATION_NAME,
        message,
        detail: leaves ? texts.leave : dialog.message,
        buttons: answers.map(({ label }) => label),
        defaultButton: 0,
        cancelButton: dialog.kind === 'alert' ? 0 : 1,
      },
      window,
    );
    return answers[button]?.answer ?? 'decline';
  };
}

function placeOf({ url }: PageDialog): string {
  return URL.parse(url)?.host ?? '';
}
