/** The boxes and file dialogs of macOS and Windows. */
import { basename, dirname, resolve } from 'node:path';
import type {
  FileFilter,
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
} from '../../shell.ts';
import { askSystem, type NativeSystem } from './native-script.ts';

/** The number of the pressed button. */
export async function nativeMessageBox(
  os: NativeSystem,
  { title, message, detail = '', buttons, defaultButton = 0, cancelButton }: MessageBoxOptions,
  signal: AbortSignal,
): Promise<number> {
  const labels = buttons.length > 0 ? buttons : ['OK'];
  const cancel = cancelButton ?? labels.length - 1;
  const box = { title, message, detail, buttons: labels, defaultButton, cancelButton: cancel };
  return Number(await askSystem(os, 'message-box', box, signal));
}

/** The chosen paths. `folder` is where dialogs without a path begin. */
export async function nativeFileDialog(
  os: NativeSystem,
  options: OpenDialogOptions | SaveDialogOptions,
  folder: string,
  signal: AbortSignal,
): Promise<readonly string[]> {
  const { title = '', defaultPath = '', filters = [] } = options;
  const start = resolve(folder, defaultPath);
  const files = { title, extensions: extensionsOf(filters), filter: windowsFilter(filters) };
  const answer =
    'select' in options
      ? await askSystem(
          os,
          'open-dialog',
          {
            ...files,
            folder: start,
            folders: options.select === 'folders',
            several: options.several === true,
          },
          signal,
        )
      : await askSystem(
          os,
          'save-dialog',
          { ...files, folder: dirname(start), name: basename(start) },
          signal,
        );
  return Array.isArray(answer) ? answer.map(String) : [];
}

function extensionsOf(filters: readonly FileFilter[]): readonly string[] {
  const extensions = filters.flatMap(filter => filter.extensions);
  return extensions.includes('*') ? [] : extensions;
}

/** "Images|*.png;*.jpg", one after another. */
export function windowsFilter(filters: readonly FileFilter[]): string {
  return filters
    .flatMap(({ name, extensions }) => [
      name.replaceAll('|', '/'),
      extensions.map(extension => `*.${extension}`).join(';'),
    ])
    .join('|');
}
