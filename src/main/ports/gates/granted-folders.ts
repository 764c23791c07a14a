import { realpath } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { taskFolderGrant } from '../../../domain/tasks/task-defaults.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { isInsideAny } from '../../services/files/paths.ts';
import { log } from '../../services/log/log.ts';
import { fail } from '../validators/ipc-validate.ts';

/** The task with the folders that exist and really lie inside the roots; `loud` refuses others. */
export async function grantedFolders(
  task: TaskSettings,
  roots: readonly string[],
  loud: boolean,
): Promise<TaskSettings> {
  if (task.folders.length === 0) return task;
  const places = await Promise.all(task.folders.map(({ path }) => realPathOf(path)));
  const folders = task.folders.filter(({ path }, index) => {
    const verdict = taskFolderGrant(places[index], place => isInsideAny(place, roots), loud);
    if (verdict === 'refuse') fail(`folder is outside the folders granted to the agent: ${path}`);
    if (verdict === 'missing') log(`grants: dropped a folder that does not exist: ${path}`);
    if (verdict === 'ignore') log(`grants: dropped a stored folder outside the grants: ${path}`);
    return verdict === 'keep';
  });
  return folders.length === task.folders.length ? task : { ...task, folders };
}

async function realPathOf(path: string): Promise<string | null> {
  return isAbsolute(path) ? realpath(path).catch(() => null) : null;
}
