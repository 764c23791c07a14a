/** Tells a user who looks elsewhere that a call is recorded by itself, or not any more. */
import { type CallApp, callAppName } from '../../../../domain/calls/call-apps.ts';
import type { Notifications, SystemNotification } from '../../../../shell/shell.ts';

const RECORDING_TEXT = {
  ru: {
    title: (app: string) => `Идёт запись звонка в ${app}`,
    body: 'Расшифруем, когда звонок закончится.',
    stop: 'Остановить',
    discard: 'Не записывать',
    limitTitle: (hours: number) => `Запись остановлена: прошло ${hours} ч`,
    limitBody: 'Записанное расшифруем. Чтобы продолжить, начните новую запись.',
  },
  en: {
    title: (app: string) => `Recording the call in ${app}`,
    body: 'We will transcribe it when the call ends.',
    stop: 'Stop',
    discard: 'Don’t record',
    limitTitle: (hours: number) => `Recording stopped after ${hours} h`,
    limitBody: 'What was recorded will be transcribed. Start a new recording to go on.',
  },
} as const;

export interface RecordingActions {
  stop(): void;
  discard(): void;
  /** Shows the recording. */
  open(): void;
}

export interface RecordingNotifierOptions {
  readonly notifications: Notifications;
  readonly language: () => 'ru' | 'en';
  readonly quiet: () => boolean;
  readonly showWindow: () => void;
  readonly log: (line: string) => void;
}

export class RecordingNotifier {
  readonly #options: RecordingNotifierOptions;
  /** One that nobody holds may be forgotten by the system, and its buttons with it. */
  readonly #shown = new Set<SystemNotification>();

  constructor(options: RecordingNotifierOptions) {
    this.#options = options;
  }

  recordingStarted(app: CallApp, { stop, discard, open }: RecordingActions): void {
    const language = this.#options.language();
    const text = RECORDING_TEXT[language];
    this.#show(text.title(callAppName(app, language)), text.body, open, [
      { label: text.stop, run: stop },
      { label: text.discard, run: discard },
    ]);
  }

  recordingLimit(hours: number, open: () => void): void {
    const text = RECORDING_TEXT[this.#options.language()];
    this.#show(text.limitTitle(hours), text.limitBody, open, []);
  }

  #show(
    title: string,
    body: string,
    open: () => void,
    buttons: readonly { readonly label: string; readonly run: () => void }[],
  ): void {
    const { notifications, quiet, showWindow, log } = this.#options;
    if (!notifications.isSupported()) return;
    const actions = buttons.map(({ label }) => label);
    const notification = notifications.create({ title, body, actions, silent: quiet() });
    this.#shown.add(notification);
    notification.events.subscribe(event => {
      if (event.type === 'shown') return;
      this.#shown.delete(notification);
      if (event.type === 'click') {
        showWindow();
        open();
      } else if (event.type === 'action') buttons[event.index]?.run();
      else log(`notification failed: ${event.error}`);
    });
    notification.show();
  }
}
