import { VerdalError } from '../../../../../domain/ports/port-errors.ts';
import type { FileReplacer } from './file-replacer.ts';
import { LINUX_REPLACER } from './linux-replacer.ts';
import { MAC_REPLACER } from './mac-replacer.ts';
import { WindowsTransferBatch } from './windows-helper/windows-transfer-batch.ts';

/** Closed when the files of one call are done. */
export function fileReplacer(): FileReplacer {
  if (process.platform === 'linux') return LINUX_REPLACER;
  if (process.platform === 'win32') return new WindowsTransferBatch();
  if (process.platform === 'darwin') return MAC_REPLACER;
  throw new VerdalError('native-transfer-helper-required-on-this-platform');
}
