/** Texts that are equal when what they stand for is: they tell whether settings can share something. */
import type { TaskSettings } from '../../../domain/task-settings.ts';
import { isRecord } from '../../../shared/is-record.ts';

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

/** Of a call of a tool: the order in which its arguments were written says nothing. */
export function argsKey(args: unknown): string {
  return JSON.stringify(args ?? {}, (_, value: unknown) =>
    isRecord(value) ? Object.fromEntries(Object.entries(value).toSorted(byKey)) : value,
  );
}

function byKey([one]: readonly [string, unknown], [other]: readonly [string, unknown]): number {
  return one < other ? -1 : 1;
}
