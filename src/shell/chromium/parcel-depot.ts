/** Byte arrays on their way between a page and us, too large for the pipe. */
import { randomUUID } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import type { ParcelService } from '../page/envelope.ts';

/** A parcel that nobody has taken by then belongs to a page that is gone. */
const KEPT_MS = 60_000;

export class ParcelDepot implements ParcelService {
  readonly #parcels = new Map<string, readonly Uint8Array[]>();

  async leave(parts: readonly Uint8Array[]): Promise<string> {
    const parcel = randomUUID();
    this.#parcels.set(parcel, parts);
    setTimeout(() => this.#parcels.delete(parcel), KEPT_MS).unref();
    return parcel;
  }

  async take(parcel: string): Promise<Uint8Array> {
    const whole = Buffer.concat(this.#remove(parcel) ?? []);
    return new Uint8Array(whole.buffer, whole.byteOffset, whole.length);
  }

  /** The page's side of `leave` and `take`. */
  async serve(request: IncomingMessage, response: ServerResponse, parcel: string): Promise<void> {
    if (request.method === 'POST') {
      response.end(await this.leave([await buffer(request)]));
      return;
    }
    const parts = this.#remove(parcel);
    response.statusCode = parts ? 200 : 404;
    // The browser would write it into its cache on the disk, and keep the page waiting for that.
    response.setHeader('Cache-Control', 'no-store');
    await pipeline(Readable.from(parts ?? []), response);
  }

  #remove(parcel: string): readonly Uint8Array[] | undefined {
    const parts = this.#parcels.get(parcel);
    this.#parcels.delete(parcel);
    return parts;
  }
}
