/** The sessions of purged chats that the engine could not delete: it is asked again when it next runs. */
import { z } from 'zod';
import { readRawProfileSetting, saveProfileSetting } from '../../store/profile-settings.ts';
import type { Store } from '../../store/store.ts';
import type { AgentContext } from '../agent-context.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import { engineDirectory } from '../prompt/engine-directory.ts';

const SETTING = 'pendingSessionDeletes';
const PENDING_DELETES_MAX = 100;

const pendingDeletes = z
  .array(z.object({ chatId: z.string(), sessionId: z.string() }).readonly())
  .readonly()
  .catch([]);

type PendingSessionDelete = z.infer<typeof pendingDeletes>[number];

export function keepPendingDelete(store: Store, chatId: string, sessionId: string): void {
  const pending = readPending(store);
  const added = { chatId, sessionId };
  if (pending.some(each => isSame(each, added))) return;
  saveProfileSetting(store, SETTING, [...pending, added].slice(-PENDING_DELETES_MAX));
}

export async function drainPendingDeletes(
  context: AgentContext,
  env: RunningEnvironment,
): Promise<void> {
  const { store } = context.options;
  const done: PendingSessionDelete[] = [];
  for (const entry of readPending(store)) {
    if (!context.isCurrent(env)) break;
    if (await deleteSession(context, env, entry)) done.push(entry);
  }
  if (done.length === 0) return;
  store.atomic(() => {
    const pending = readPending(store);
    const left = pending.filter(entry => !done.some(each => isSame(each, entry)));
    if (left.length < pending.length) saveProfileSetting(store, SETTING, left);
  });
}

/** Never fails: true once the engine has no such session. */
async function deleteSession(
  context: AgentContext,
  { driver, runtime }: RunningEnvironment,
  { chatId, sessionId }: PendingSessionDelete,
): Promise<boolean> {
  const { directory } = engineDirectory(context, driver, chatId);
  const { error, response } = await runtime.client.session.delete({
    sessionID: sessionId,
    directory,
  });
  if (response && (!error || response.status === 404)) return true;
  const reason = response ? JSON.stringify(error) : 'engine unreachable';
  context.options.log(`pending session delete of ${chatId}: ${reason}`);
  return false;
}

function readPending(store: Store): readonly PendingSessionDelete[] {
  return pendingDeletes.parse(readRawProfileSetting(store, SETTING, []));
}

function isSame(one: PendingSessionDelete, other: PendingSessionDelete): boolean {
  return one.chatId === other.chatId && one.sessionId === other.sessionId;
}
