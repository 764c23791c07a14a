/**
 * Answers what the application of a driven computer would ask its user: that user sits here. Such a
 * request comes only while a call from this computer runs over there.
 */
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import type { RemoteControlEvent } from '../../../../domain/computers/remote-control.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { cutText } from '../../../../shared/plain-text.ts';
import type { MessageBoxOptions } from '../../../../shell/shell.ts';

const PICK_MS = 15 * 60_000;
const TITLE_MAX = 300;
const MESSAGE_MAX = 4000;
const FILE_TEXT_MAX = 16 * 1024 * 1024;

const buttonIndex = z.int().min(0).exactOptional();

/** A message box as computers hand it to each other. */
const messageBoxSchema = z.strictObject({
  type: z.enum(['none', 'info', 'error', 'question', 'warning']),
  title: z.string().max(TITLE_MAX),
  message: z.string().max(MESSAGE_MAX),
  detail: z.string().max(8000),
  buttons: z.array(z.string().max(120)).min(1).max(6),
  defaultId: buttonIndex,
  cancelId: buttonIndex,
  noLink: z.boolean().exactOptional(),
});
type PeerMessageBox = z.infer<typeof messageBoxSchema>;

const REQUESTS = {
  'shell.messageBox': z.strictObject({ box: messageBoxSchema }),
  'shell.openDialog': z.strictObject({ kind: z.enum(['folder', 'file', 'files']) }),
  'shell.saveFile': z.strictObject({
    name: z.string().min(1).max(255),
    data: z.string().max(FILE_TEXT_MAX),
  }),
  'shell.openExternal': z.strictObject({
    url: z
      .string()
      .max(2048)
      .regex(/^https?:\/\/\S+$/i),
  }),
};

// biome-ignore lint/suspicious/noControlCharactersInRegex: no file name may hold them
const UNSAFE_IN_NAMES = /[\\/:*?"<>|\u0000-\u001f]/g;

export interface RemoteControlShellOptions {
  readonly dialog: (box: MessageBoxOptions) => Promise<number>;
  /** Asks the user where the file goes. */
  readonly saveFile: (name: string, bytes: Uint8Array) => Promise<void>;
  readonly openExternal: (url: string) => Promise<void>;
  readonly emit: (event: RemoteControlEvent) => void;
  readonly deviceName: (deviceId: string) => string;
}

interface Pick {
  readonly answer: (paths: readonly string[]) => void;
  readonly timer: NodeJS.Timeout;
}

export class RemoteControlShell {
  readonly #options: RemoteControlShellOptions;
  readonly #picks = new Map<string, Pick>();
  #isClosed = false;

  constructor(options: RemoteControlShellOptions) {
    this.#options = options;
  }

  async request(deviceId: string, method: string, params: unknown): Promise<object> {
    if (this.#isClosed) throw new RemoteError('offline');
    const { saveFile, openExternal, deviceName } = this.#options;
    const computer = deviceName(deviceId);
    switch (method) {
      case 'shell.messageBox': {
        const { box } = REQUESTS[method].parse(params);
        return { response: await this.#options.dialog(namedBox(computer, box)) };
      }
      case 'shell.openDialog': {
        const { kind } = REQUESTS[method].parse(params);
        return { paths: await this.#pick({ deviceId, computer, kind }) };
      }
      case 'shell.saveFile': {
        const { name, data } = REQUESTS[method].parse(params);
        await saveFile(name.replace(UNSAFE_IN_NAMES, '_'), Buffer.from(data, 'base64'));
        return {};
      }
      case 'shell.openExternal':
        await openExternal(REQUESTS[method].parse(params).url);
        return {};
      default:
        throw new RemoteError('forbidden');
    }
  }

  /** Null: the user chose nothing. Only the first answer counts. */
  answerPick(id: string, paths: readonly string[] | null): void {
    const pick = this.#picks.get(id);
    if (!pick) return;
    clearTimeout(pick.timer);
    this.#picks.delete(id);
    pick.answer(paths ?? []);
    this.#options.emit({ type: 'pick-closed', id });
  }

  close(): void {
    this.#isClosed = true;
    for (const id of [...this.#picks.keys()]) this.answerPick(id, null);
  }

  /** The windows show that computer's folders. */
  #pick(asked: {
    readonly deviceId: string;
    readonly computer: string;
    readonly kind: 'folder' | 'file' | 'files';
  }): Promise<readonly string[]> {
    const id = randomUUID();
    const { promise, resolve } = Promise.withResolvers<readonly string[]>();
    const timer = setTimeout(() => this.answerPick(id, null), PICK_MS).unref();
    this.#picks.set(id, { answer: resolve, timer });
    this.#options.emit({ type: 'pick', pick: { id, ...asked } });
    return promise;
  }
}

/** The user must see which computer asks. */
function namedBox(computer: string, box: PeerMessageBox): MessageBoxOptions {
  const { type, detail, buttons, defaultId, cancelId } = box;
  return {
    kind: type === 'none' ? 'info' : type,
    title: cutText(`${computer}: ${box.title}`, TITLE_MAX),
    message: cutText(`${computer} — ${box.message}`, MESSAGE_MAX),
    detail,
    buttons,
    ...(defaultId !== undefined && { defaultButton: defaultId }),
    ...(cancelId !== undefined && { cancelButton: cancelId }),
  };
}
