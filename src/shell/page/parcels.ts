import type { ParcelService } from './envelope.ts';

/** Parcels over HTTP, at an address that belongs to the page's own origin. */
export function parcelsAt(address: string): ParcelService {
  return {
    leave: async parts => (await request(address, { method: 'POST', body: bodyOf(parts) })).text(),
    take: async parcel => new Uint8Array(await (await request(address + parcel)).arrayBuffer()),
  };
}

async function request(address: string, options?: RequestInit): Promise<Response> {
  const response = await fetch(address, options);
  if (!response.ok) throw new Error(`a byte array was lost on its way (${response.status})`);
  return response;
}

/** The browser sends a blob twice as fast as the bytes themselves. */
function bodyOf(parts: readonly Uint8Array[]): Blob {
  return new Blob(parts as readonly Uint8Array<ArrayBuffer>[] as Uint8Array<ArrayBuffer>[]);
}
