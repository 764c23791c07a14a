/** Tells a user who looks elsewhere when a task of theirs needs them. */
import type { ChatRecord, ChatStatus } from '../../../domain/chats/chat-records.ts';
import { peerChatKey } from '../../../domain/computers/peers.ts';
import type { Notifications } from '../../../shell/shell.ts';

type Text = Readonly<Record<'ru' | 'en', string>>;

const NOTIFIED_FROM: Partial<Record<ChatStatus, Text>> = {
  done: { ru: 'Задача выполнена', en: 'Task finished' },
  error: { ru: 'Задача завершилась с ошибкой', en: 'Task failed' },
  awaiting: { ru: 'Задача ждёт подтверждения', en: 'Task needs your approval' },
};
const FILE_SENT: Text = { ru: 'Агент прислал файл', en: 'The agent sent a file' };
const NEEDS_ANSWER: Text = { ru: 'ждёт решения', en: 'needs your answer' };

const REMEMBERED_MAX = 4096;

export interface TaskNotificationsOptions {
  readonly enabled: () => boolean;
  readonly sound: () => boolean;
  readonly language: () => 'ru' | 'en';
  readonly notifications: Notifications;
  /** Whether any window has the focus: whoever looks at the application needs no notification. */
  readonly focused: () => boolean;
  /** What the last answer of a chat came to, in a sentence. */
  readonly recap: (chatId: string) => string | null;
  /** Shows a chat of this computer, or one of another under its `peerChatKey`. */
  readonly open: (chatKey: string) => void;
  readonly log: (text: string) => void;
}

/** An open decision of another computer. */
export interface PeerDecision {
  readonly chatId: string;
  readonly partId: string;
  readonly chatTitle: string;
}

export class TaskNotifications {
  readonly #options: TaskNotificationsOptions;
  /** By chat: only a change is news. */
  readonly #statuses = new Map<string, ChatStatus>();
  /** Their messages are told again with every change. */
  readonly #sentFiles = new Set<string>();
  /** The open decisions of each other computer, as last read. */
  readonly #peerDecisions = new Map<string, ReadonlySet<string>>();

  constructor(options: TaskNotificationsOptions) {
    this.#options = options;
  }

  onChat({ id, title, status }: Pick<ChatRecord, 'id' | 'title' | 'status'>): void {
    const earlier = this.#statuses.get(id);
    this.#statuses.set(id, status);
    const text = NOTIFIED_FROM[status];
    if (earlier === undefined || earlier === status || !text || !this.#isDue()) return;
    const recap = status === 'done' ? this.#options.recap(id) : null;
    this.#show(text[this.#options.language()], recap ? `${title}: ${recap}` : title, id);
    this.#options.log(`notification: «${title}» ${status}`);
  }

  /** The agent handed a file to the user. */
  fileSent(chatId: string, partId: string, file: string, caption?: string): void {
    if (!rememberBounded(this.#sentFiles, partId) || !this.#isDue()) return;
    const name = file.split(/[\\/]/).at(-1) ?? file;
    const body = caption ? `${name}: ${caption}` : name;
    this.#show(FILE_SENT[this.#options.language()], body, chatId);
  }

  /** The first list of a computer is no news. */
  onPeerDecisions(deviceId: string, computer: string, decisions: readonly PeerDecision[]): void {
    const known = this.#peerDecisions.get(deviceId);
    this.#peerDecisions.set(deviceId, new Set(decisions.map(decisionKey)));
    const [first, ...others] = decisions.filter(
      decision => known && !known.has(decisionKey(decision)),
    );
    if (!first || !this.#isDue()) return;
    this.#show(
      `${computer} ${NEEDS_ANSWER[this.#options.language()]}`,
      others.length > 0 ? `${first.chatTitle} +${others.length}` : first.chatTitle,
      peerChatKey(deviceId, first.chatId),
    );
  }

  forget(chatId: string): void {
    this.#statuses.delete(chatId);
  }

  /** The chats are gone: another user's may follow. */
  reset(): void {
    this.#statuses.clear();
    this.#peerDecisions.clear();
  }

  #isDue(): boolean {
    const { enabled, focused, notifications } = this.#options;
    return enabled() && !focused() && notifications.isSupported();
  }

  #show(title: string, body: string, chatKey: string): void {
    const { notifications, sound, open, log } = this.#options;
    const notification = notifications.create({ title, body, silent: !sound() });
    notification.events.subscribe(event => {
      if (event.type === 'click') open(chatKey);
      else if (event.type === 'failed') log(`notification failed: ${event.error}`);
    });
    notification.show();
  }
}

function decisionKey({ chatId, partId }: PeerDecision): string {
  return JSON.stringify([chatId, partId]);
}

/** False when the set has the value already. The oldest make room for new ones. */
export function rememberBounded(
  values: Set<string>,
  value: string,
  maximum = REMEMBERED_MAX,
): boolean {
  if (values.has(value)) return false;
  values.add(value);
  for (const oldest of values) {
    if (values.size <= maximum) break;
    values.delete(oldest);
  }
  return true;
}
