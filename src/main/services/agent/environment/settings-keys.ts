/** Texts that are equal when what they stand for is: they tell whether settings can share something. */
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';

/** What the sandbox of an environment is made for. */
export function envKey({ isolation, folders }: TaskSettings): string {
  return JSON.stringify([isolation, isolation === 'none' ? [] : folders]);
}

/** What chats have to agree on to work in one engine. */
export function sharedPolicyKey({ isolation, network, tools, folders }: TaskSettings): string {
  return JSON.stringify([network, tools, isolation === 'none' ? folders : []]);
}

export function settingsKey(settings: TaskSettings): string {
  return JSON.stringify(settings);
}
