/** What the user has switched on for the task. */
import { subagentsOf } from '../../../../../domain/tasks/task-defaults.ts';
import type { TaskSettings } from '../../../../../domain/tasks/task-settings.ts';

export function taskSettingsSection({ tools, network }: TaskSettings): string {
  const browser = tools.browser ? 'включён' : 'выключен';
  const computerUse = tools.computerUse ? 'включено' : 'выключено';
  const documents = tools.documents ? 'включены' : 'выключены';
  const connectors = tools.connectors.join(', ') || 'нет';
  const domains = network.mode === 'allowlist' ? ` (${network.allowlist.join(', ')})` : '';
  return `Текущие настройки задачи: браузер ${browser}, управление компьютером ${computerUse}, инструменты документов ${documents}. Подключённые коннекторы: ${connectors}. Режим сети: ${network.mode}${domains}. Не вызывай выключенные инструменты, даже если их имена ещё присутствуют в списке доступных.`;
}

/** The limit holds only where we hand out the slots ourselves. */
export function subagentsSection(settings: TaskSettings, slots: boolean): string {
  const { enabled, maxParallel } = subagentsOf(settings);
  if (!enabled) {
    return 'Субагенты выключены в настройках задачи: не вызывай инструмент task, выполняй все части задачи сам, даже если task есть в списке инструментов.';
  }
  const on = 'Субагенты (инструмент task) включены.';
  if (!slots) return on;
  return `${on} Одновременно их работает не больше ${maxParallel}, остальные вызовы task ждут свободного места, поэтому без необходимости не запускай больше ${maxParallel} сразу. Субагент не видит ни этого разговора, ни списка папок: напиши в поручении всё, что ему нужно, с полными путями и запретами.`;
}
