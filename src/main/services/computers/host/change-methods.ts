/**
 * What a controlling computer may change in the chats of this one. Each change has a receipt before
 * it begins; what is asked again under its id is answered from that.
 */
import { isOpenQuestion } from '../../../../domain/chats/chat-rules.ts';
import type { PermissionPart } from '../../../../domain/chats/message-parts.ts';
import type { PeerMethod } from '../../../../domain/computers/peer-methods.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import type { HostContext, HostMethods } from './host-methods.ts';
import type { HostReceipt } from './host-receipts.ts';
import type { HostRequest } from './host-requests.ts';
import type { HostSession } from './host-session.ts';
import { openPart } from './open-part.ts';
import { isUnknownOutcome, OUTCOME_UNKNOWN } from './unknown-outcome.ts';

const SUMMARY_MAX = 200;

const CHANGE_METHODS = [
  'chat.compact',
  'session.configure',
  'chat.send',
  'chat.create',
  'chat.stop',
  'chat.revert',
  'chat.unrevert',
  'chat.fork',
  'decision.question',
  'decision.permission',
] as const satisfies readonly PeerMethod[];
export type ChangeMethod = (typeof CHANGE_METHODS)[number];

export function isChangeMethod(method: string): method is ChangeMethod {
  return CHANGE_METHODS.some(change => change === method);
}

/** What the controlling computer is answered. */
interface Changed {
  readonly chat_id?: string;
  readonly queued?: boolean;
}

type Changes = {
  readonly [Name in ChangeMethod]: (
    session: HostSession,
    request: HostRequest<Name>,
  ) => Promise<Changed | undefined>;
};

export function changeMethods(context: HostContext): HostMethods<ChangeMethod> {
  const changes = changesOf(context);
  return Object.fromEntries(
    CHANGE_METHODS.map(method => [
      method,
      (session: HostSession, request: HostRequest<typeof method>) =>
        changeOnce(context, session, method, request, () =>
          // Each method gets the request of its own form.
          changes[method](session, request as never),
        ),
    ]),
  ) as unknown as HostMethods<ChangeMethod>;
}

async function changeOnce(
  { rights, receipts }: HostContext,
  { channel: { peer } }: HostSession,
  method: ChangeMethod,
  { request_id, chat_id }: { readonly request_id: string; readonly chat_id: string },
  change: () => Promise<Changed | undefined>,
): Promise<Changed> {
  const earlier = receipts.get(request_id);
  if (earlier) return earlierAnswer(earlier, peer, method);
  rights.assertLocalChat(chat_id);
  receipts.set(request_id, { state: 'running', peer, method });
  try {
    const changed = (await change()) ?? {};
    const made = changed.chat_id === undefined ? {} : { chatId: changed.chat_id };
    receipts.settle(request_id, { state: 'done', ...made, peer, method });
    return changed;
  } catch (error) {
    if (isUnknownOutcome(error)) throw new RemoteError(OUTCOME_UNKNOWN, { cause: error });
    const code = error instanceof RemoteError ? error.code : 'internal';
    receipts.settle(request_id, { state: 'rejected', error: code, peer, method });
    throw error;
  }
}

function earlierAnswer(receipt: HostReceipt, peer: string, method: string): Changed {
  const isSame = (receipt.peer ?? peer) === peer && (receipt.method ?? method) === method;
  if (!isSame) throw new RemoteError('invalid');
  if (receipt.state === 'rejected') throw new RemoteError(receipt.error ?? 'internal');
  if (receipt.state === 'running') throw new RemoteError(OUTCOME_UNKNOWN);
  return receipt.chatId === undefined ? {} : { chat_id: receipt.chatId };
}

function changesOf({
  host,
  rights,
  deviceName,
  approvedFromWeb,
  chatsChanged,
}: HostContext): Changes {
  return {
    async 'chat.compact'(_, { chat_id }) {
      await host.compact(chat_id);
    },
    async 'session.configure'({ channel }, { chat_id, settings, expected, strict_limits }) {
      const isStrict = strict_limits === true;
      const guard = () => {
        rights.authorize(channel, 'session.configure');
        // There is no place for an authenticator code in this request.
        if (rights.isRestricted(channel.peer) && host.widensChat(chat_id, settings)) {
          throw new RemoteError('forbidden');
        }
      };
      await host.configure(chat_id, settings, guard, expected, isStrict);
      chatsChanged();
    },
    async 'chat.send'(session, { chat_id, text, attachments, now }) {
      if (text === '' && attachments.length === 0) throw new RemoteError('invalid');
      session.assertGiven(attachments);
      const { queued } = await host.send(chat_id, text, attachments, now);
      for (const id of attachments) session.uploads.files.delete(id);
      return { queued };
    },
    async 'chat.create'(session, { chat_id, text, attachments }) {
      session.assertGiven(attachments);
      const created = await host.createChat(chat_id, text, attachments);
      for (const id of attachments) session.uploads.files.delete(id);
      chatsChanged();
      return { chat_id: created };
    },
    async 'chat.stop'(_, { chat_id }) {
      await host.stop(chat_id);
    },
    async 'chat.revert'(_, { chat_id, message_id }) {
      await host.revert(chat_id, message_id);
      chatsChanged();
    },
    async 'chat.unrevert'(_, { chat_id }) {
      await host.unrevert(chat_id);
      chatsChanged();
    },
    async 'chat.fork'(_, { chat_id, message_id }) {
      const forked = await host.fork(chat_id, message_id);
      chatsChanged();
      return { chat_id: forked };
    },
    async 'decision.question'({ channel }, { chat_id, part_id, answers }) {
      const messages = await host.messages(chat_id);
      const { questions } = openPart(messages, part_id, 'question', isOpenQuestion);
      if (answers.length !== questions.length) throw new RemoteError('invalid');
      rights.authorize(channel, 'decision.question');
      await host.answerQuestion(chat_id, part_id, answers);
    },
    async 'decision.permission'({ channel }, { chat_id, part_id, decision, otp }) {
      const { peer } = channel;
      const messages = await host.messages(chat_id);
      const part = openPart(messages, part_id, 'permission', isOpenPermission);
      rights.authorize(channel, 'decision.permission');
      if (part.outsideSandbox && !rights.approvesOutside(peer)) throw new RemoteError('forbidden');
      const needsCode = part.outsideSandbox && decision === 'once' && rights.isRestricted(peer);
      if (needsCode) {
        if (otp === undefined) throw new RemoteError('approval-code-invalid');
        await rights.checkCode(otp);
        rights.authorize(channel, 'decision.permission');
      }
      await host.answerPermission(chat_id, part_id, decision);
      if (needsCode) approvedFromWeb(deviceName(peer), permissionSummary(part));
    },
  };
}

export function isOpenPermission({ decision, expired }: PermissionPart): boolean {
  return decision === null && !expired;
}

export function permissionSummary({ action, resource }: PermissionPart): string {
  return `${action} ${resource}`.slice(0, SUMMARY_MAX);
}
