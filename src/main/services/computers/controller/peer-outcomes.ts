/**
 * What became of the changes that were sent to other computers. A change whose answer was lost is
 * never sent again: only the receipt that the other computer keeps tells whether it happened.
 */
import { type PeerOutcome, peerReceiptSchema } from '../../../../domain/computers/peer-views.ts';
import type { ControllerOptions } from './controller-options.ts';
import type { PeerClaims } from './peer-claims.ts';
import type { PeerSession } from './peer-session.ts';

const OUTCOMES_MAX = 100;

/** Of a message that was kept for the computer: without a receipt it may still have arrived. */
export const DEFERRED_UNCONFIRMED = 'remote-control-deferred-delivery-unconfirmed';

export class PeerOutcomes {
  readonly #claims: PeerClaims;
  readonly #emit: ControllerOptions['emit'];
  readonly #outcomes = new Map<string, PeerOutcome>();

  constructor(claims: PeerClaims, emit: ControllerOptions['emit']) {
    this.#claims = claims;
    this.#emit = emit;
  }

  /** Those that are not done, the oldest first. */
  list(): readonly PeerOutcome[] {
    return [...this.#outcomes.values()];
  }

  set(outcome: PeerOutcome): void {
    if (outcome.state === 'done') this.#outcomes.delete(outcome.requestId);
    else this.#outcomes.set(outcome.requestId, outcome);
    this.#dropOldest();
    this.#emit({ type: 'outcome', outcome });
  }

  forget(deviceId: string): void {
    for (const { requestId, deviceId: of } of this.list()) {
      if (of === deviceId) this.#outcomes.delete(requestId);
    }
  }

  /** Asks the computer for the receipts of what is unknown, the oldest first. */
  async reconcile(deviceId: string, session: PeerSession): Promise<void> {
    const { isCurrent } = this.#claims.claim(deviceId);
    const unknown = this.list().filter(
      outcome => outcome.deviceId === deviceId && outcome.state === 'unknown',
    );
    for (const outcome of unknown) {
      if (!isCurrent()) return;
      const settled = await settledOutcome(outcome, session).catch(() => null);
      const isUnchanged = this.#outcomes.get(outcome.requestId) === outcome;
      if (!settled || !isCurrent() || !isUnchanged) return;
      if (settled !== outcome) this.set(settled);
    }
  }

  /** What still waits for its answer always stays. */
  #dropOldest(): void {
    for (const { requestId, state } of this.list()) {
      if (this.#outcomes.size <= OUTCOMES_MAX) return;
      if (state !== 'pending') this.#outcomes.delete(requestId);
    }
  }
}

/** The same outcome where the receipt leaves it open. */
export async function settledOutcome(
  outcome: PeerOutcome,
  session: PeerSession,
): Promise<PeerOutcome> {
  const parameters = { request_id: outcome.requestId };
  const receipt = await session.ask('receipt.status', parameters, peerReceiptSchema);
  const { error: doubt, ...known } = outcome;
  switch (receipt.state) {
    case 'done':
      return {
        ...known,
        state: 'done',
        ...(receipt.chat_id !== undefined && { createdChatId: receipt.chat_id }),
      };
    case 'rejected':
      return { ...known, state: 'rejected', error: receipt.error ?? 'internal' };
    case 'not-found':
      // The receipt of a kept message may have aged away meanwhile: that it is missing proves nothing.
      return doubt === DEFERRED_UNCONFIRMED
        ? outcome
        : { ...known, state: 'rejected', error: 'mutation-not-found' };
    case 'running':
      return outcome;
  }
}
