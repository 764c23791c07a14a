import type { TaskSettingsChange } from '../../src/application/tasks/settings-change.ts';
import { useApp, useStore } from '../app/app-context.tsx';

export type ChangeTaskSettings = (change: TaskSettingsChange) => void;

/**
 * Changes the task that is shown now, also when it is called after the user has left it; or another
 * one, whose owner brings its own way.
 */
export function useTaskSettingsChange(own?: ChangeTaskSettings): ChangeTaskSettings {
  const { chatSettings } = useApp();
  const chatId = useStore(state => state.activeChatId);
  return own ?? (change => void chatSettings.updateTaskSettings(change, chatId));
}
