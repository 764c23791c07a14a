/** The file operations of the process sandbox of Windows. */
import { readdir, readFile, realpath, rename } from 'node:fs/promises';
import { tolerateMissing } from '../../../../shared/node/file-errors.ts';
import { isThere } from '../../../../shared/node/file-kinds.ts';
import { nodeFs, type SandboxFiles } from '../sandbox-files.ts';

export interface WindowsFiles extends SandboxFiles {
  /** Null when the file is missing. */
  read(path: string): Promise<string | null>;
  exists(path: string): Promise<boolean>;
  /** The names in a folder; none when it can't be read. */
  list(folder: string): Promise<readonly string[]>;
  move(from: string, to: string): Promise<void>;
  /** Null when nothing is there. */
  realpath(path: string): Promise<string | null>;
}

export const nodeFiles: WindowsFiles = {
  ...nodeFs,
  read: path => readFile(path, 'utf8').catch(tolerateMissing),
  exists: isThere,
  list: folder => readdir(folder).catch(() => []),
  move: rename,
  realpath: path => realpath(path).catch(() => null),
};
