/**
 * Runs the methods of this application's ports for a computer that drives it, as its own window
 * would. What the application would show to the user then is shown over there.
 */
import {
  isPeerPortDurable,
  isPeerPortMethod,
  isPeerPortRead,
} from '../../../../domain/computers/peer-ports.ts';
import {
  carryPortResult,
  type PortResult,
  portFailure,
} from '../../../../domain/computers/port-result.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { portErrorCode, portErrorMessage } from '../../../../domain/ports/port-errors.ts';
import { isOpenPermission, permissionSummary } from './change-methods.ts';
import type { HostContext } from './host-methods.ts';
import type { HostReceipt } from './host-receipts.ts';
import type { HostRequest } from './host-requests.ts';
import type { HostSession } from './host-session.ts';
import { openPart } from './open-part.ts';
import type { PeerCaller } from './peer-host.ts';
import { isUnknownOutcome, OUTCOME_UNKNOWN } from './unknown-outcome.ts';

/** How far the clocks of two computers may differ. */
const CLOCK_DIFFERENCE_MAX_MS = 5 * 60 * 1000;
const ERROR_TEXT_MAX = 2000;
const RECEIPT_ERROR_MAX = 64;

type PortCall = HostRequest<'port.call'>;

export function portCalls(context: HostContext) {
  const { host, rights, receipts, deviceName, approvedFromWeb, now } = context;

  return async function run(session: HostSession, call: PortCall): Promise<PortResult> {
    const { channel } = session;
    const { peer } = channel;
    const { method, args, call_id } = call;
    const isStructured = call.structured_errors === true;
    if (Math.abs(now() - call.issued_at) > CLOCK_DIFFERENCE_MAX_MS)
      throw new RemoteError('invalid');
    if (!isPeerPortMethod(method)) throw new RemoteError('forbidden');
    const earlier = receipts.get(call_id);
    if (earlier) return earlierResult(earlier, peer, method, isStructured);
    const isDurable = isPeerPortDurable(method);
    if (isDurable && receipts.isCrowded()) throw new RemoteError('busy');
    const approved = await checkApproval(session, call);
    rights.authorize(channel, 'port.call');
    const overtaken = receipts.get(call_id);
    if (overtaken) return earlierResult(overtaken, peer, method, isStructured);
    if (isDurable) receipts.set(call_id, { state: 'running', peer, method });
    const settle = (receipt: Pick<HostReceipt, 'state' | 'error' | 'errorCode'>) => {
      if (isDurable) receipts.settle(call_id, { ...receipt, peer, method });
    };

    const caller = callerOf(session, call);
    let value: unknown;
    try {
      value = await host.portCall(method, args, caller);
    } catch (error) {
      const text = portErrorMessage(error);
      const code = portErrorCode(error);
      if (!isUnknownOutcome(error)) {
        const errorCode = code === undefined ? {} : { errorCode: code };
        settle({ state: 'rejected', error: text.slice(0, RECEIPT_ERROR_MAX), ...errorCode });
      }
      if (error instanceof RemoteError) throw error;
      return portFailure(text.slice(0, ERROR_TEXT_MAX), isStructured, code);
    } finally {
      caller.end();
    }
    settle({ state: 'done' });
    if (approved !== undefined) approvedFromWeb(deviceName(peer), approved);
    // What was changed is told; what was read is for those who may still read it.
    if (isPeerPortRead(method)) rights.authorize(channel, 'port.call');
    return carryPortResult(value, isStructured);
  };

  /** Fails unless the device may approve what the call does. Says what was approved with a code. */
  async function checkApproval(
    { channel: { peer } }: HostSession,
    { method, args, otp }: PortCall,
  ): Promise<string | undefined> {
    if (method === 'agent.answerPermission') return checkPermission(peer, args, otp);
    if (!rights.isRestricted(peer) || !host.widensAccess(method, args)) return undefined;
    if (!rights.approvesOutside(peer)) throw new RemoteError('forbidden');
    await rights.checkCode(otp);
    return method;
  }

  async function checkPermission(
    peer: string,
    [chatId, partId, decision]: readonly unknown[],
    otp: string | undefined,
  ): Promise<string | undefined> {
    if (typeof chatId !== 'string' || typeof partId !== 'string') throw new RemoteError('invalid');
    // A chat that isn't there the method itself reports.
    if (decision === 'reject' || !host.chat(chatId)) return undefined;
    const messages = await host.messages(chatId);
    const part = openPart(messages, partId, 'permission', isOpenPermission);
    if (!part.outsideSandbox) return undefined;
    if (!rights.approvesOutside(peer)) throw new RemoteError('forbidden');
    if (!rights.isRestricted(peer)) return undefined;
    if (decision !== 'once') throw new RemoteError('approval-code-once-only');
    await rights.checkCode(otp);
    return permissionSummary(part);
  }

  function callerOf(
    { channel }: HostSession,
    { call_id, strict_limits }: PortCall,
  ): PeerCaller & { end(): void } {
    let isOver = false;
    const assertAnswers = () => {
      if (channel.closed || isOver) throw new RemoteError('remote-control-channel-closed');
      rights.authorize(channel, 'port.call');
    };
    return {
      deviceId: channel.peer,
      name: deviceName(channel.peer),
      strictLimits: strict_limits === true,
      isRestricted: rights.isRestricted(channel.peer),
      async request(method, params, timeoutMs) {
        assertAnswers();
        const answer = await channel.request(method, { call_id, params }, timeoutMs);
        assertAnswers();
        return answer;
      },
      end() {
        isOver = true;
      },
    };
  }
}

/** The value of a call that has ended is not kept. */
function earlierResult(
  receipt: HostReceipt,
  peer: string,
  method: string,
  isStructured: boolean,
): PortResult {
  if (receipt.peer !== peer || receipt.method !== method) throw new RemoteError('invalid');
  if (receipt.state !== 'rejected') return portFailure(OUTCOME_UNKNOWN, isStructured);
  return portFailure(receipt.error ?? 'internal', isStructured, receipt.errorCode);
}
