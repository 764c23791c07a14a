/**
 * Has the application of another computer run a method of its ports, as its own window would. What it
 * would show or save meanwhile it asks of this computer.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { hostSupportsChatStart } from '../../../../domain/computers/chat-start.ts';
import { isPeerPortDurable } from '../../../../domain/computers/peer-ports.ts';
import type { HostInfo } from '../../../../domain/computers/peer-views.ts';
import { type PortResult, portResultSchema } from '../../../../domain/computers/port-result.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { ControllerOptions } from './controller-options.ts';
import { mayHaveHappened } from './peer-changes.ts';
import type { PeerClaims } from './peer-claims.ts';
import type { PeerOutcomes } from './peer-outcomes.ts';
import type { PeerSessions } from './peer-sessions.ts';

/** Leaves the user time for the dialogs that the call may open. */
const PORT_CALL_MS = 20 * 60_000;

/** Methods whose arguments another version may cut to its limits without a word. */
const STRICTLY_LIMITED: ReadonlySet<string> = new Set([
  'settings.save',
  'agent.createChat',
  'agent.startChat',
  'agent.updateSettings',
  'agent.send',
  'agent.enqueue',
  'remote.prepareProject',
  'remote.attach',
  'scheduled.create',
  'scheduled.update',
]);

const shellRequest = z.strictObject({ call_id: z.uuid(), params: z.unknown().optional() });

interface PortCall {
  readonly deviceId: string;
  readonly shell: (method: string, parameters: unknown) => Promise<unknown>;
}

export interface PortCallsOptions {
  readonly sessions: PeerSessions;
  readonly claims: PeerClaims;
  readonly outcomes: PeerOutcomes;
  readonly shell: ControllerOptions['shell'];
}

export class PortCalls {
  readonly #options: PortCallsOptions;
  /** Only while its call runs may a computer ask for a dialog here. */
  readonly #calls = new Map<string, PortCall>();

  constructor(options: PortCallsOptions) {
    this.#options = options;
  }

  /** `code`: of the other computer's authenticator, for what it asks one for. */
  async call(
    deviceId: string,
    method: string,
    values: readonly unknown[],
    code?: string,
  ): Promise<unknown> {
    const { sessions, claims } = this.#options;
    const claim = claims.claim(deviceId);
    const shell = this.#callersShell(deviceId);
    const session = await sessions.session(deviceId);
    const abilities = await session.capabilities().catch(error => {
      if (STRICTLY_LIMITED.has(method)) throw error;
      return undefined;
    });
    claim.assert();
    if (method === 'agent.startChat' && abilities) requireAtomicChatStart(abilities);
    const id = randomUUID();
    const request = {
      call_id: id,
      issued_at: Date.now(),
      method,
      args: values,
      ...(code !== undefined && { otp: code }),
      ...(abilities?.strict_limits && STRICTLY_LIMITED.has(method) && { strict_limits: true }),
      ...(abilities?.structured_errors && { structured_errors: true }),
    };
    this.#calls.set(id, { deviceId, shell });
    try {
      const result = await session.ask('port.call', request, portResultSchema, PORT_CALL_MS);
      claim.assert();
      return valueIn(result);
    } catch (error) {
      const isDoubtful = claim.isCurrent() && isPeerPortDurable(method) && mayHaveHappened(error);
      if (isDoubtful) this.#keepDoubt(id, deviceId, method, values);
      throw isLost(error)
        ? new RemoteError('remote-control-call-outcome-unknown', { cause: error })
        : error;
    } finally {
      this.#calls.delete(id);
    }
  }

  /** Serves what the application of a driven computer wants shown or saved. */
  async serve(deviceId: string, method: string, parameters: unknown): Promise<unknown> {
    const request = shellRequest.safeParse(parameters).data;
    const call = request && this.#calls.get(request.call_id);
    if (call?.deviceId !== deviceId || !method.startsWith('shell.')) {
      throw new RemoteError('forbidden');
    }
    return call.shell(method, request?.params);
  }

  /** A dialog opens on the window that made the call, so it is asked for in that window's context. */
  #callersShell(deviceId: string): PortCall['shell'] {
    const inCallersContext = AsyncLocalStorage.snapshot();
    const { shell } = this.#options;
    return (method, parameters) => inCallersContext(shell, deviceId, method, parameters);
  }

  /** The other computer keeps a receipt under the id of the call: the next reading of it settles this. */
  #keepDoubt(
    requestId: string,
    deviceId: string,
    method: string,
    [first]: readonly unknown[],
  ): void {
    this.#options.outcomes.set({
      requestId,
      deviceId,
      chatId: typeof first === 'string' ? first : '',
      method,
      state: 'unknown',
      error: 'remote-control-call-outcome-unknown',
    });
  }
}

function requireAtomicChatStart({ atomic_chat_start, version }: HostInfo): void {
  if (!atomic_chat_start && !hostSupportsChatStart(version)) {
    throw new VerdalError('host-chat-start-upgrade-required');
  }
}

/** The other application's own words reach the window, which shows them as it would its own. */
function valueIn({ ok, value, error, code }: PortResult): unknown {
  if (ok) return value ?? null;
  if (code !== undefined) throw new VerdalError(code, error);
  throw new Error(error ?? 'internal');
}

/** The channel failed after the call was sent, here or on the way back from a dialog. */
function isLost(error: unknown): boolean {
  return (
    error instanceof RemoteError &&
    (error.code === 'remote-control-channel-closed' || error.code === 'remote-control-timeout')
  );
}
