import { join } from 'node:path';
import type { FileFilter } from '../../../shell/shell.ts';
import type { ShellPlatform } from '../../core/shell-platform.ts';
import { writeChosen } from '../../services/files/chosen-paths.ts';
import type { FileAccess } from '../../services/files/file-access.ts';
import { testSwitch } from './test-switches.ts';

/** What the dialog begins with. `folder` is one of the standard folders. */
type Offer = [folder?: string, filters?: readonly FileFilter[], title?: string];

/** Asks where a file goes; null when the user cancelled. */
export type SaveTarget = (fileName: string, ...offer: Offer) => Promise<string | null>;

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

/**
 * Asks where a file goes and has it written there, also for whoever drives this computer from another
 * one. Gives its path, or null when the user cancelled.
 */
export type SaveFile = (
  fileName: string,
  write: (path: string) => Promise<void>,
  ...offer: Offer
) => Promise<string | null>;

export function fileSaver(platform: ShellPlatform, access: FileAccess): SaveFile {
  const saveTarget = saveTargetOf(platform);
  return async (fileName, write, ...offer) => {
    const target = await saveTarget(fileName, ...offer);
    if (target === null) return null;
    await writeChosen(access, target, write);
    await platform.saved?.(target);
    return target;
  };
}
