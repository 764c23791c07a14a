import type { ControlOperation } from './control-operations.ts';

export interface ControlRequest {
  readonly operation: ControlOperation;
  readonly directory: string;
  readonly payload: ControlPayload;
}

/** Bytes may stand in `data` only. */
export type ControlPayload = Readonly<Record<string, unknown>>;

/** A multiple of three: only the last piece is padded. */
const PIECE = 12 * 1024;

const ROOM_STEP = 64 * 1024;

/**
 * Memory of contents that have arrived, for the next ones: an upload would otherwise take new memory for
 * each, and the runtime hold up everything to collect it. It still collects what is left here.
 */
export class BodyRooms {
  readonly #left: WeakRef<ArrayBuffer>[] = [];

  take(bytes: number): Buffer<ArrayBuffer> {
    const left = this.#left.pop()?.deref();
    if (left && left.byteLength >= bytes) return Buffer.from(left);
    // Bodies of the same chunk size differ by a few letters.
    return Buffer.allocUnsafeSlow(Math.ceil(bytes / ROOM_STEP) * ROOM_STEP);
  }

  /** Nobody may read the body any more. */
  giveBack(body: Buffer<ArrayBuffer>): void {
    this.#left.push(new WeakRef(body.buffer));
  }
}

/**
 * The request as JSON, with the bytes of its `data` as base64. These are written piece by piece: as one
 * long text they would hold up everything else for longer than all the rest of an upload.
 */
export function controlBody(
  { operation, directory, payload }: ControlRequest,
  rooms: BodyRooms,
): string | Buffer<ArrayBuffer> {
  const { data, ...others } = payload;
  if (!(data instanceof Uint8Array)) return JSON.stringify({ operation, directory, payload });
  const around = JSON.stringify({ operation, directory, payload: { ...others, data: '' } });
  const end = '"}}';
  const start = Buffer.from(around.slice(0, -end.length));
  const room = rooms.take(start.length + Math.ceil(data.length / 3) * 4 + end.length);
  let length = start.copy(room);
  const bytes = Buffer.from(data.buffer, data.byteOffset, data.byteLength);
  for (let offset = 0; offset < bytes.length; offset += PIECE) {
    length += room.write(bytes.toString('base64', offset, offset + PIECE), length, 'latin1');
  }
  length += room.write(end, length, 'latin1');
  return room.subarray(0, length);
}
