import type { PermissionNoteLabel } from '../../../../domain/chats/message-parts.ts';
import { ENVIRONMENT_STOPPED } from '../agent-context.ts';

/** What a card says that ended without the user's answer. */
export const CANCEL_NOTES = {
  cancelled: 'Запрос отменён',
  timedOut: 'Время ожидания истекло',
  toolDisabled: 'Инструмент отключён в настройках задачи',
  chatRemoved: 'Задача удалена',
  environmentStopped: 'Окружение остановлено',
  taskStopped: 'Задача остановлена',
} as const satisfies Partial<Record<PermissionNoteLabel, string>>;

/** Windows show the label's text in the user's language. */
export const CANCEL_NOTE_LABELS: ReadonlyMap<string, PermissionNoteLabel> = new Map([
  [CANCEL_NOTES.cancelled, 'cancelled'],
  [CANCEL_NOTES.timedOut, 'timedOut'],
  [CANCEL_NOTES.toolDisabled, 'toolDisabled'],
  [CANCEL_NOTES.chatRemoved, 'chatRemoved'],
  [CANCEL_NOTES.environmentStopped, 'environmentStopped'],
  [ENVIRONMENT_STOPPED, 'environmentStopped'],
  [CANCEL_NOTES.taskStopped, 'taskStopped'],
]);
