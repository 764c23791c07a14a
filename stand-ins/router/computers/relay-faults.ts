/** What can go wrong with a frame on its way, aimed at the n-th one from now. */
import { randomBytes } from 'node:crypto';

export interface RelayedFrame {
  readonly from: string;
  readonly to: string;
  readonly channel: string;
  /** Base64url, as it came. */
  readonly data: string;
}

export type FrameFault = {
  /** The next frame by default. Only those count that fit the rest. */
  readonly nth?: number;
  readonly from?: string;
  readonly to?: string;
  /** At least so many signs of data: nobody here can read which frame holds a long text. */
  readonly length?: number;
} & (
  | {
      /** Both devices lose their link, before or after the frame has arrived. */
      readonly kind: 'cut';
      readonly when: 'before' | 'after';
    }
  /** It arrives, and nothing more gets back from there until `release`. */
  | { readonly kind: 'unanswered' }
  | { readonly kind: 'drop' }
  | { readonly kind: 'duplicate' }
  /** The next frame of the same direction overtakes it. */
  | { readonly kind: 'swap' }
  | { readonly kind: 'flip' }
  /** It arrives, and again under new channel ids. */
  | { readonly kind: 'replay'; readonly times?: number }
  /** It seems to come from another device. */
  | { readonly kind: 'forge'; readonly as: string }
);

export class FrameFaults {
  readonly #waiting: { readonly fault: FrameFault; left: number }[] = [];

  add(fault: FrameFault): void {
    this.#waiting.push({ fault, left: fault.nth ?? 1 });
  }

  /** The fault that is aimed at this frame. */
  take({ from, to, data }: RelayedFrame): FrameFault | undefined {
    const fitting = this.#waiting.filter(
      ({ fault }) =>
        (fault.from ?? from) === from &&
        (fault.to ?? to) === to &&
        (fault.length ?? 0) <= data.length,
    );
    for (const each of fitting) each.left -= 1;
    const hit = fitting.find(({ left }) => left <= 0);
    if (hit) this.#waiting.splice(this.#waiting.indexOf(hit), 1);
    return hit?.fault;
  }
}

export function withFlippedBit(frame: RelayedFrame): RelayedFrame {
  const bytes = Buffer.from(frame.data, 'base64url');
  const middle = bytes.length >> 1;
  bytes.writeUInt8(bytes.readUInt8(middle) ^ 1, middle);
  return { ...frame, data: bytes.toString('base64url') };
}

export function underNewChannel(frame: RelayedFrame): RelayedFrame {
  return { ...frame, channel: randomBytes(16).toString('base64url') };
}
