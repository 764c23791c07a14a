import { join } from 'node:path';
import type { FileFilter } from '../../../shell/shell.ts';
import type { ShellPlatform } from '../../core/shell-platform.ts';
import { testSwitch } from './test-switches.ts';

/** Asks where a file goes; null when the user cancelled. `folder` is one of the standard folders. */
export type SaveTarget = (
  fileName: string,
  folder?: string,
  filters?: readonly FileFilter[],
  title?: string,
) => Promise<string | null>;

export function saveTargetOf(platform: ShellPlatform): SaveTarget {
  return async (fileName, folder = 'downloads', filters, title) => {
    const testFolder = testSwitch(platform, 'TARN_VERDAL_TEST_SAVE_DIR');
    if (testFolder) return join(testFolder, fileName);
    const defaultPath = join(platform.path(folder), fileName);
    return platform.saveDialog({
      defaultPath,
      ...(filters && { filters }),
      ...(title !== undefined && { title }),
    });
  };
}
