/** Asks the user in boxes and file dialogs of the desktop. */

import { isAbsolute, join, resolve } from 'node:path';
import type { Emitter } from '../../shared/emitter.ts';
import { isFolder } from '../../shared/node/file-kinds.ts';
import type {
  FileFilter,
  MessageBoxOptions,
  OpenDialogOptions,
  OsFamily,
  SaveDialogOptions,
  TextQuestion,
  WindowEvent,
} from '../shell.ts';
import { nativeFileDialog, nativeMessageBox, nativeTextBox } from './native/native-dialogs.ts';
import type { NativeSystem } from './native/native-script.ts';
import type { ProgramEnd } from './run-program.ts';
import { runDialog } from './x11-dialog.ts';
import { foldText, wasClosed, zenityCall } from './zenity.ts';

/** The window that a dialog stands before, and goes with. */
export interface DialogOwner {
  readonly events: Emitter<WindowEvent>;
  /** Its number on an X11 screen. */
  readonly x11Window: number | undefined;
}

export interface DialogDefaults {
  readonly os: OsFamily;
  /** What file dialogs are called that have no title of their own. */
  readonly title: string;
  /** Where names without a folder belong, and dialogs without a path begin. */
  readonly folder: () => string;
}

/** No path holds it: two slashes never follow each other in one. */
const BETWEEN_PATHS = '//:';

export class Dialogs {
  readonly #defaults: DialogDefaults;
  readonly #open = new Set<AbortController>();
  #closed = false;

  constructor(defaults: DialogDefaults) {
    this.#defaults = defaults;
  }

  /** Ends all dialogs as if the user had cancelled them; from now on none opens. */
  close(): void {
    this.#closed = true;
    for (const dialog of this.#open) dialog.abort();
  }

  /** The number of the pressed button. */
  async messageBox(options: MessageBoxOptions, owner?: DialogOwner): Promise<number> {
    const { os } = this.#defaults;
    if (os !== 'linux') {
      const button = await this.#show(signal => nativeMessageBox(os, options, signal), owner);
      return button ?? options.cancelButton ?? options.buttons.length - 1;
    }
    const { args, accept, cancel, others } = messageBoxCall(options);
    const end = await this.#ask(args, owner);
    if (end?.code === 0) return accept;
    // It tells the others by their labels.
    const label = end?.output.replace(/\n$/, '');
    return others.find(other => other.label === label)?.button ?? cancel;
  }

  /** Null when the user cancelled. */
  async askText(question: TextQuestion, owner?: DialogOwner): Promise<string | null> {
    const { os } = this.#defaults;
    if (os !== 'linux') {
      return (await this.#show(signal => nativeTextBox(os, question, signal), owner)) ?? null;
    }
    const { title, message, text, accept, cancel } = question;
    const end = await this.#ask(
      [
        '--entry',
        `--title=${title}`,
        `--text=${foldText(message).replaceAll('\\', '\\\\').replaceAll('_', '__')}`,
        `--entry-text=${text}`,
        `--ok-label=${accept}`,
        `--cancel-label=${cancel}`,
      ],
      owner,
    );
    return end?.code === 0 ? end.output.replace(/\n$/, '') : null;
  }

  async openDialog(options: OpenDialogOptions, owner?: DialogOwner): Promise<readonly string[]> {
    const { os } = this.#defaults;
    if (os !== 'linux') return this.#chooseNatively(os, options, owner);
    const { select, several } = options;
    const type = [
      ...(select === 'folders' ? ['--directory'] : []),
      ...(several ? ['--multiple'] : []),
    ];
    return this.#choosePaths(type, options, owner);
  }

  async saveDialog(options: SaveDialogOptions, owner?: DialogOwner): Promise<string | null> {
    const { os } = this.#defaults;
    if (os !== 'linux') return (await this.#chooseNatively(os, options, owner))[0] ?? null;
    const paths = await this.#choosePaths(['--save', '--confirm-overwrite'], options, owner);
    return paths[0] ?? null;
  }

  async #chooseNatively(
    os: NativeSystem,
    options: OpenDialogOptions | SaveDialogOptions,
    owner: DialogOwner | undefined,
  ): Promise<readonly string[]> {
    const { folder, title } = this.#defaults;
    const asked = { title, ...options };
    const show = (signal: AbortSignal) => nativeFileDialog(os, asked, folder(), signal);
    return (await this.#show(show, owner)) ?? [];
  }

  async #choosePaths(
    type: readonly string[],
    {
      title = this.#defaults.title,
      defaultPath = '',
      filters = [],
    }: Omit<OpenDialogOptions, 'select'>,
    owner: DialogOwner | undefined,
  ): Promise<readonly string[]> {
    const start = resolve(this.#defaults.folder(), defaultPath);
    const args = [
      '--file-selection',
      ...type,
      `--separator=${BETWEEN_PATHS}`,
      `--filename=${(await isFolder(start)) ? join(start, '/') : start}`,
      `--title=${title}`,
      ...filters.map(filterOption),
    ];
    const end = await this.#ask(args, owner);
    if (end?.code !== 0) return [];
    const paths = end.output.replace(/\n$/, '').split(BETWEEN_PATHS);
    if (!paths.every(isAbsolute)) throw new Error('the name of a chosen file cannot be read');
    return paths;
  }

  async #ask(args: readonly string[], owner?: DialogOwner): Promise<ProgramEnd | undefined> {
    const window = owner?.x11Window;
    const call = zenityCall(window === undefined ? args : [...args, '--modal']);
    return this.#show(async signal => {
      const end = await runDialog(call, window, signal);
      if (end.code === 0 || wasClosed(end)) return end;
      throw new Error(`no dialog can be shown: ${end.complaints.trim() || end.code}`);
    }, owner);
  }

  /** Nothing when the dialog went with its owner or with the application. */
  async #show<Answer>(
    show: (signal: AbortSignal) => Promise<Answer>,
    owner?: DialogOwner,
  ): Promise<Answer | undefined> {
    if (this.#closed) return undefined;
    const dialog = new AbortController();
    this.#open.add(dialog);
    const stopListening = owner?.events.subscribe(({ type }) => {
      if (type === 'closed') dialog.abort();
    });
    try {
      return await show(dialog.signal);
    } catch (error) {
      if (dialog.signal.aborted) return undefined;
      throw error;
    } finally {
      this.#open.delete(dialog);
      stopListening?.();
    }
  }
}

interface BoxButton {
  readonly label: string;
  readonly button: number;
}

/** Boxes have a button that accepts, one that cancels, and any number of others. */
function messageBoxCall({ kind, title, message, detail, ...options }: MessageBoxOptions) {
  const text = foldText(detail ? `${message}\n\n${detail}` : message);
  const shown = ['--no-markup', `--title=${title}`, `--text=${text}`];
  const buttons = options.buttons.map((label, button): BoxButton => {
    // A single underscore would mark the button's key.
    return { label: label.replaceAll('_', '__'), button };
  });
  const { defaultButton = 0, cancelButton = buttons.length - 1 } = options;
  const [first, second] = buttons;
  if (!first || !second) {
    const type = kind === 'question' ? '--info' : `--${kind}`;
    const label = first ? [`--ok-label=${first.label}`] : [];
    return { args: [type, ...shown, ...label], accept: 0, cancel: 0, others: [] };
  }
  const cancel = buttons[cancelButton] ?? first;
  const rest = buttons.filter(button => button !== cancel);
  const accept = rest.find(({ button }) => button === defaultButton) ?? rest[0] ?? second;
  const others = rest.filter(button => button !== accept);
  const args = [
    '--question',
    `--icon-name=dialog-${kind === 'info' ? 'information' : kind}`,
    ...shown,
    `--ok-label=${accept.label}`,
    `--cancel-label=${cancel.label}`,
    ...others.map(({ label }) => `--extra-button=${label}`),
    ...(defaultButton === cancel.button ? ['--default-cancel'] : []),
  ];
  return { args, accept: accept.button, cancel: cancel.button, others };
}

/** In both cases: cameras write "JPG". */
function filterOption({ name, extensions }: FileFilter): string {
  const patterns = extensions.map(extension =>
    extension === '*' ? '*' : `*.${extension.replace(/\p{L}/gu, eitherCase)}`,
  );
  return `--file-filter=${name.replaceAll('|', '/')} | ${patterns.join(' ')}`;
}

function eitherCase(letter: string): string {
  return `[${letter.toLowerCase()}${letter.toUpperCase()}]`;
}
