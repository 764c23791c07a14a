import { VerdalError } from '../../../../../domain/ports/port-errors.ts';
import type { FileReplacer } from './file-replacer.ts';

/** There, files can only be changed this safely by a program of its own, which isn't part of a build yet. */
export const MAC_REPLACER: FileReplacer = {
  async mutate() {
    throw new VerdalError('darwin-transfer-helper-not-built');
  },
  [Symbol.dispose]() {},
};
