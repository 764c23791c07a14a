/**
 * Program text that runs in the page for the tests, and the way of its values there and back.
 * Plain JSON would lose undefined, NaN and bytes.
 */

/** Makes an equal value in the page. */
export function sourceOf(value: unknown): string {
  if (value instanceof Uint8Array) {
    return `Uint8Array.fromBase64('${Buffer.from(value).toString('base64')}')`;
  }
  if (value instanceof RegExp) return String(value);
  if (Array.isArray(value)) return `[${value.map(sourceOf).join()}]`;
  if (typeof value === 'object' && value !== null) {
    const fields = Object.entries(value);
    return `{${fields.map(([key, field]) => `[${sourceOf(key)}]:${sourceOf(field)}`).join()}}`;
  }
  return typeof value === 'string' ? JSON.stringify(value) : String(value);
}

type Packed =
  | { readonly plain?: string | boolean | null }
  | { readonly number: string }
  | { readonly bytes: string }
  | { readonly list: readonly Packed[] }
  | { readonly fields: readonly (readonly [string, Packed])[] };

/** What `answering` makes of an expression: its value, or the message of its failure. */
export type PageAnswer = { readonly value: Packed } | { readonly failure: string };

export function answering(expression: string): string {
  return `(async () => {
    const pack = value => {
      if (typeof value === 'number') return { number: String(value) };
      if (value instanceof Uint8Array) return { bytes: value.toBase64() };
      if (Array.isArray(value)) return { list: value.map(pack) };
      if (typeof value !== 'object' || value === null) return { plain: value };
      return { fields: Object.entries(value).map(([key, field]) => [key, pack(field)]) };
    };
    try {
      return { value: pack(await (${expression})) };
    } catch (error) {
      return { failure: String(error?.message ?? error) };
    }
  })()`;
}

export function unpack(packed: Packed): unknown {
  if ('number' in packed) return Number(packed.number);
  if ('bytes' in packed) return new Uint8Array(Buffer.from(packed.bytes, 'base64'));
  if ('list' in packed) return packed.list.map(unpack);
  if ('fields' in packed) {
    return Object.fromEntries(packed.fields.map(([key, field]) => [key, unpack(field)]));
  }
  return packed.plain;
}
