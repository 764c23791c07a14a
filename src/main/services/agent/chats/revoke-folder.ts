import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentEnvironment } from '../environment/agent-environment.ts';
import { withoutFolders } from './chat-folders.ts';
import { forgetAnswers, type SettingsChanges } from './settings-changes.ts';

export interface RevocationServices {
  readonly context: AgentContext;
  readonly environment: Pick<AgentEnvironment, 'awaitedSettings' | 'applyLive' | 'teardown'>;
  readonly changes: Pick<SettingsChanges, 'update' | 'withdraw'>;
}

/**
 * Takes the folder from these chats. A sandbox that has it ends at once, with its tasks; without a
 * sandbox they work on, and their agents hear of it.
 */
export async function revokeFolder(
  { context, environment, changes }: RevocationServices,
  folder: string,
  chats: readonly ChatRecord[],
): Promise<void> {
  const without = (settings: TaskSettings) => withoutFolders(settings, [folder]);
  const has = (settings: TaskSettings) => without(settings) !== settings;
  changes.withdraw(folder);
  const affected = chats.filter(({ settings }) => has(settings)).map(({ id }) => id);
  for (const id of affected) {
    const chat = context.chat(id);
    if (chat) context.patchChat(id, { settings: without(chat.settings) });
    // They were given while the chat had the folder.
    forgetAnswers(context, id);
  }

  const { env } = context;
  const isInSandbox = env !== null && env.settings.isolation !== 'none' && has(env.settings);
  if (isInSandbox || environment.awaitedSettings().some(has)) return environment.teardown();
  if (env?.settings.isolation !== 'none') return;
  if (has(env.settings)) {
    try {
      await environment.applyLive(env, without(env.settings), affected[0]);
    } catch (error) {
      // Nothing but the end of the engine then makes sure that the folder is gone.
      context.options.log(`agent: a withdrawn folder ends the environment: ${messageOf(error)}`);
      return environment.teardown();
    }
  }
  for (const id of affected.filter(id => context.isChatBusy(id))) {
    context.liveSettingsDirty.add(id);
    const settings = context.chat(id)?.settings;
    if (!settings) continue;
    // An earlier change may have been waiting: what is stored by then holds.
    const latest = () => context.chat(id)?.settings ?? settings;
    await context.quiet(`withdrawn folder of ${id}`, changes.update(id, settings, latest));
  }
}
