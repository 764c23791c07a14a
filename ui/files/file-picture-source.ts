/** Brings the pictures of kinds of files when the first file is shown; until then outlines stand in. */
import type { FileIconName } from '../../src/application/files/file-icon-name.ts';
import { Emitter } from '../../src/shared/emitter.ts';

type AddressOf = (name: FileIconName | undefined) => string | undefined;

let addressOf: AddressOf | undefined;
let wanted = false;
const loaded = new Emitter<void>();

export const filePictures = {
  get: (): AddressOf | undefined => addressOf,
  subscribe(listener: () => void): () => void {
    // Without them a file still has its outline.
    if (!wanted) load().catch(error => console.warn('no pictures of files', error));
    wanted = true;
    return loaded.subscribe(listener);
  },
};

async function load(): Promise<void> {
  const { FILE_PICTURES } = await import('./file-pictures.ts');
  const addresses = new Map<string, string>();
  addressOf = name => {
    if (!name) return undefined;
    const address =
      addresses.get(name) ?? `data:image/svg+xml,${encodeURIComponent(FILE_PICTURES[name])}`;
    addresses.set(name, address);
    return address;
  };
  loaded.emit();
}
