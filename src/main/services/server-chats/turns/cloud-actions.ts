/** Copies of a chat that cost money of their own: the user sees the price and agrees before. */
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { CloudQuote } from '../../../../domain/servers/cloud-records.ts';
import { digestOf } from '../../../../shared/node/digest.ts';
import { remoteIdSchema } from '../../../../shared/remote-input-schema.ts';
import { remoteTargetOf } from '../lifecycle/environments.ts';
import type { TurnServices } from './turn-services.ts';

export type CloudAction = 'fork' | 'duplicate';

const NOT_REVIEWED = 'remote-cloud-budget-review-required';

/** Null where nothing has a price. */
export async function quoteCloudAction(
  { state, authority, connections }: TurnServices,
  chatId: string,
  action: CloudAction,
  messageId: string | null,
): Promise<CloudQuote | null> {
  const { settings } = authority.chat(chatId);
  const binding = authority.binding(chatId);
  const target = remoteTargetOf(settings);
  if (connections.get(binding.connectionId).kind !== 'cloud') return null;
  const { projectId, cloudBudgetMicros, cloudDailyBudgetMicros, preparedImageId } = target;
  if (projectId === undefined || !cloudBudgetMicros) throw new VerdalError(NOT_REVIEWED);
  if (messageId !== null && !remoteIdSchema.safeParse(messageId).success) {
    throw new VerdalError('unknown-remote-message');
  }
  const key = actionKey(chatId, action, messageId);
  const quote = await connections.quoteCloud(
    binding.connectionId,
    projectId,
    cloudBudgetMicros,
    cloudDailyBudgetMicros,
    preparedImageId,
    undefined,
    state.cloudActions.get(key),
  );
  authority.assertCurrent(binding);
  state.setCloudAction(key, quote.taskScopeId);
  return quote;
}

/** The task to which the cloud will charge the action. */
export function actionScope(
  { state }: Pick<TurnServices, 'state'>,
  chatId: string,
  action: CloudAction,
  messageId: string | null = null,
): string {
  const scope = state.cloudActions.get(actionKey(chatId, action, messageId));
  if (scope === undefined) throw new VerdalError(NOT_REVIEWED);
  return scope;
}

/** A chat with the same settings and no conversation. */
export async function duplicate(services: TurnServices, chatId: string): Promise<ChatRecord> {
  const { state, authority, connections, createChat } = services;
  const { settings } = authority.chat(chatId);
  const { environmentId: _, ...target } = remoteTargetOf(settings);
  const isCloud = connections.get(target.connectionId).kind === 'cloud';
  const executionTarget = {
    ...target,
    ...(isCloud && { cloudTaskScopeId: actionScope(services, chatId, 'duplicate') }),
  };
  const copy = await createChat({ ...settings, executionTarget });
  state.setCloudAction(actionKey(chatId, 'duplicate', null));
  return copy;
}

function actionKey(chatId: string, action: CloudAction, messageId: string | null): string {
  return digestOf([chatId, action, messageId]);
}
