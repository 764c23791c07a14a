/** Ends what was begun for a computer that has since been forgotten. */
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';

const UNKNOWN_PEER = 'remote-control-peer-unknown';

/** The right to go on with something that was begun for one computer. */
export interface PeerClaim {
  readonly isCurrent: () => boolean;
  readonly assert: () => void;
}

export function claimWhile(isCurrent: () => boolean): PeerClaim {
  const assert = () => {
    if (!isCurrent()) throw new RemoteError(UNKNOWN_PEER);
  };
  return { isCurrent, assert };
}

export class PeerClaims {
  readonly #epochs = new OperationEpochs(UNKNOWN_PEER);

  claim(deviceId: string): PeerClaim {
    const version = this.#epochs.version(deviceId);
    return claimWhile(() => this.#epochs.isCurrent(deviceId, version));
  }

  forget(deviceId: string): void {
    this.#epochs.advance(deviceId);
  }

  close(): void {
    this.#epochs.close();
  }
}
