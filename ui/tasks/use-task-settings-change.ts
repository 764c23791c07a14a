import type { TaskSettingsChange } from '../../src/application/tasks/settings-change.ts';
import { useApp, useStore } from '../app/app-context.tsx';

/** Changes the task that is shown now, also when it is called after the user has left it. */
export function useTaskSettingsChange(): (change: TaskSettingsChange) => void {
  const { chatSettings } = useApp();
  const chatId = useStore(state => state.activeChatId);
  return change => void chatSettings.updateTaskSettings(change, chatId);
}
