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
  const pictureOf = (name: FileIconName) =>
    new Blob([FILE_PICTURES[name]], { type: 'image/svg+xml' });
  const addresses = new Map<string, string>();
  addressOf = name => {
    if (!name) return undefined;
    // One address for all files of a kind, so that the browser reads and draws the picture once.
    const address = addresses.get(name) ?? URL.createObjectURL(pictureOf(name));
    addresses.set(name, address);
    return address;
  };
  loaded.emit();
}
