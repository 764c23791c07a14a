/**
 * Forks a chat on its server. The engine does that at most once for each wish: nobody could tell two
 * forks apart. A fork begins without the rules of its source, and gets them before it becomes a chat.
 */
import type { OpencodeClient, Session } from '@opencode-ai/sdk/v2/client';
import type { ChatRecord, MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { visibleMessages } from '../../../../domain/chats/chat-rules.ts';
import { derivedChatTitle } from '../../../../domain/chats/chat-titles.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { equal } from '../../../../shared/unknown-values.ts';
import { answered } from '../engine-answers.ts';
import type { LifecycleServices, SessionRules } from './lifecycle-services.ts';

const TITLE_MAX = 200;
const RULES_UNCONFIRMED = 'remote-session-policy-not-confirmed';

export interface ForkPoint {
  readonly sessionID: string;
  readonly directory: string;
  /** The first message that the fork leaves out; none when it takes all. */
  readonly before: string | undefined;
}

/** What the user sees up to the message, or all of it. */
export function forkBoundary(
  feed: readonly MessageRecord[],
  revertedFrom: string | null | undefined,
  messageId: string | null,
): string | undefined {
  const visible = visibleMessages(feed, revertedFrom);
  const last =
    messageId === null ? visible.length - 1 : visible.findIndex(({ id }) => id === messageId);
  if (messageId !== null && last < 0) throw new VerdalError('unknown-remote-message');
  return feed.slice(last + 1).find(({ role }) => role === 'user')?.id;
}

export async function forkDirect(
  services: LifecycleServices,
  source: ChatRecord,
  point: ForkPoint,
): Promise<ChatRecord> {
  const { connectionId } = services.authority.binding(source.id);
  const { v2 } = await services.connections.clients(connectionId, point.directory);
  const rules = await rulesOf(v2, point);
  const { id } = await forkSession(v2, point);
  try {
    await giveRules(v2, { ...point, sessionID: id }, rules);
    return await namedFork(services, source, await services.attachSession(source.settings, id));
  } catch (error) {
    const isAttached = [...services.state.bindings.values()].some(
      binding => binding.connectionId === connectionId && binding.sessionId === id,
    );
    // Nobody would ever find it again.
    if (!isAttached)
      await v2.session.delete({ sessionID: id, directory: point.directory }).catch(() => {});
    throw error;
  }
}

export async function rulesOf(
  client: OpencodeClient,
  { sessionID, directory }: Pick<ForkPoint, 'sessionID' | 'directory'>,
): Promise<SessionRules> {
  const session = client.session.get({ sessionID, directory });
  return (await answered(session, RULES_UNCONFIRMED)).permission ?? [];
}

export function forkSession(
  client: OpencodeClient,
  { sessionID, directory, before }: ForkPoint,
): Promise<Session> {
  const until = before === undefined ? {} : { messageID: before };
  const fork = client.session.fork({ sessionID, directory, ...until });
  return answered(fork, 'remote-fork-outcome-unknown');
}

export async function giveRules(
  client: OpencodeClient,
  fork: Pick<ForkPoint, 'sessionID' | 'directory'>,
  rules: SessionRules,
): Promise<void> {
  if (equal(await rulesOf(client, fork), rules)) return;
  const { sessionID, directory } = fork;
  const changed = client.session.update({ sessionID, directory, permission: [...rules] });
  const { permission = [] } = await answered(changed, RULES_UNCONFIRMED);
  if (!equal(permission, rules)) throw new VerdalError(RULES_UNCONFIRMED);
}

export async function namedFork(
  { authority, patch, publishForkTitle }: LifecycleServices,
  source: ChatRecord,
  fork: ChatRecord,
): Promise<ChatRecord> {
  const { title, titleLabel } = derivedChatTitle(source, 'fork', TITLE_MAX);
  if (fork.title !== title || fork.forkSource !== source.id || !fork.titleLabel) {
    patch(fork.id, { title, titleLabel, forkSource: source.id });
  }
  await publishForkTitle(authority.chat(fork.id));
  return authority.chat(fork.id);
}
