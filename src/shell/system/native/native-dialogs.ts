/** The boxes and file dialogs of macOS and Windows. */
import { basename, dirname, resolve } from 'node:path';
import type {
  FileFilter,
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
  TextQuestion,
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
  const [button] = await messageBoxAnswer(os, { ...box, text: null }, signal);
  return Number(button);
}

/** Null when the user cancelled. */
export async function nativeTextBox(
  os: NativeSystem,
  { title, message, text, accept, cancel }: TextQuestion,
  signal: AbortSignal,
): Promise<string | null> {
  const buttons = { buttons: [accept, cancel], defaultButton: 0, cancelButton: 1 };
  const box = { title, message, detail: '', ...buttons, text };
  const [button, written] = await messageBoxAnswer(os, box, signal);
  return Number(button) === 0 ? String(written) : null;
}

/** The number of the pressed button, and what stands in the field. */
async function messageBoxAnswer(
  os: NativeSystem,
  box: object,
  signal: AbortSignal,
): Promise<readonly unknown[]> {
  const answer = await askSystem(os, 'message-box', box, signal);
  return Array.isArray(answer) ? answer : [];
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
