import { executionTargetOf, type TaskSettings } from '../tasks/task-settings.ts';
import { VerdalError } from './port-errors.ts';

/** What this version cannot do yet is refused by its name: nothing pretends to work. */
export function notAvailable(feature: string): VerdalError {
  return new VerdalError('feature-not-available', `${feature} is not available in this version`);
}

/** No task works on a server yet. */
export function assertWorksHere(settings: TaskSettings): void {
  if (executionTargetOf(settings).kind !== 'local') throw notAvailable('Working on a server');
}
