/**
 * A packed value as one text. Its byte arrays stand in it while they are small; large ones go as a
 * parcel over HTTP, which is many times faster, and only its name stands here. So does a text
 * of megabytes, such as a long chat.
 */
import { fromBase64, toBase64 } from '../../shared/base64.ts';
import type { Packed } from './packing.ts';

/** Hands byte arrays over beside the messages. Each parcel can be taken once. */
export interface ParcelService {
  leave(parts: readonly Uint8Array[]): Promise<string>;
  take(parcel: string): Promise<Uint8Array>;
}

interface InlineBytes {
  readonly inline: readonly string[];
}

interface Parcel {
  readonly parcel: string;
  readonly sizes: readonly number[];
  /** The last of its parts is the text. */
  readonly withText?: true;
}

const PARCEL_FROM_BYTES = 65_536;
const PARCEL_FROM_CHARACTERS = 524_288;

/** Without a parcel service everything stands in the text. */
export async function seal(
  { text, bytes }: Packed,
  parcels?: ParcelService,
  parcelFrom = PARCEL_FROM_CHARACTERS,
): Promise<string> {
  if (parcels && text.length >= parcelFrom) {
    const parts = [...bytes, new TextEncoder().encode(text)];
    const sizes = parts.map(part => part.length);
    const head: Parcel = { parcel: await parcels.leave(parts), sizes, withText: true };
    return `${JSON.stringify(head)}\n`;
  }
  if (bytes.length === 0) return `\n${text}`;
  const sizes = bytes.map(part => part.length);
  const large = sizes.reduce((sum, size) => sum + size) >= PARCEL_FROM_BYTES;
  const head: InlineBytes | Parcel =
    parcels && large
      ? { parcel: await parcels.leave(bytes), sizes }
      : { inline: bytes.map(toBase64) };
  return `${JSON.stringify(head)}\n${text}`;
}

export async function unseal(envelope: string, parcels?: ParcelService): Promise<Packed> {
  const end = envelope.indexOf('\n');
  const text = envelope.slice(end + 1);
  if (end === 0) return { text, bytes: [] };
  const head: InlineBytes | Parcel = JSON.parse(envelope.slice(0, end));
  if ('inline' in head) return { text, bytes: head.inline.map(fromBase64) };
  if (!parcels) throw new Error('a parcel came where none can be taken');
  const parts = split(await parcels.take(head.parcel), head.sizes);
  if (!head.withText) return { text, bytes: parts };
  // A view would take the text along wherever it is copied to.
  const bytes = parts.slice(0, -1).map(part => part.slice());
  return { text: new TextDecoder().decode(parts.at(-1)), bytes };
}

function split(whole: Uint8Array, sizes: readonly number[]): readonly Uint8Array[] {
  let from = 0;
  return sizes.map(size => {
    from += size;
    return whole.subarray(from - size, from);
  });
}
