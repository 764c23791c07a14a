/**
 * Calls of a computer that drives this one. While one runs, whatever the application would show to
 * its user is shown over there: dialogs, links, and where a saved file goes.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { randomUUID } from 'node:crypto';
import { mkdir, realpath, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { z } from 'zod';
import { PEER_FILE_BYTES_MAX } from '../../../domain/computers/limits.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { privateTempDir } from '../../../shared/node/private-temp-folder.ts';
import type {
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
} from '../../../shell/shell.ts';
import type { PeerCaller } from '../../services/computers/host/peer-host.ts';
import { readInside } from '../../services/files/guarded-open.ts';
import type { ShellPlatform } from '../shell-platform.ts';

/** Begins the id of a caller that is another computer. */
export const PEER_CALLER = 'peer:';

const DIALOG_MS = 15 * 60_000;
const ABANDONED_SAVE_MS = 5 * 60_000;
const NO_LOCAL_APPS = 'remote-no-local-apps';

const answeredButton = z.object({ response: z.int().min(0) });
const answeredPaths = z.object({ paths: z.array(z.string().min(1).max(4096)).max(64) });

export interface PeerCalls {
  run<Result>(caller: PeerCaller, operation: () => Promise<Result>): Promise<Result>;
  /** Who makes the running call, if it comes from afar. */
  current(): PeerCaller | undefined;
  /** The same platform, which serves a call from afar over there. */
  platform(base: ShellPlatform): ShellPlatform;
}

interface PeerCall {
  readonly caller: PeerCaller;
  /** The files that it was given to write. */
  readonly targets: Set<string>;
}

export function createPeerCalls(savesFolder?: string): PeerCalls {
  const calls = new AsyncLocalStorage<PeerCall>();
  /** The files that are still to be written, with the computer that gets them. */
  const pending = new Map<string, PeerCaller>();

  return {
    async run(caller, operation) {
      const targets = new Set<string>();
      try {
        return await calls.run({ caller, targets }, operation);
      } finally {
        dropLater(targets);
      }
    },

    current: () => calls.getStore()?.caller,

    platform(base) {
      const served: Partial<ShellPlatform> = {
        caller() {
          const call = calls.getStore();
          return call ? PEER_CALLER + call.caller.deviceId : base.caller?.();
        },
        async messageBox(options) {
          const call = calls.getStore();
          const isForOwner = options.widensAccess && call?.caller.isRestricted;
          return call && !isForOwner ? showBox(call, options) : base.messageBox(options);
        },
        openDialog: either(pickPaths, options => base.openDialog(options)),
        saveDialog: either(saveTarget, options => base.saveDialog(options)),
        async saved(path) {
          const caller = pending.get(path);
          if (caller) await deliver(caller, path);
          else await base.saved?.(path);
        },
        openExternal: either(openLink, url => base.openExternal(url)),
        // Whoever sits over there would see nothing of a program that opens here.
        openPath: either(
          async () => NO_LOCAL_APPS,
          path => base.openPath(path),
        ),
        showItemInFolder: either(refuse, path => base.showItemInFolder(path)),
        // The address itself travels, and its answer by `peerFileResponse`.
        ...(base.frameAddress && {
          frameAddress: (url: string) =>
            calls.getStore() ? url : (base.frameAddress?.(url) ?? url),
        }),
        ...(base.copyFiles && {
          copyFiles: either(refuse, async (paths: readonly string[]) => base.copyFiles?.(paths)),
        }),
      };
      return Object.create(base, Object.getOwnPropertyDescriptors(served));
    },
  };

  function either<Argument, Result>(
    there: (call: PeerCall, argument: Argument) => Promise<Result>,
    here: (argument: Argument) => Promise<Result>,
  ): (argument: Argument) => Promise<Result> {
    return argument => {
      const call = calls.getStore();
      return call ? there(call, argument) : here(argument);
    };
  }

  /** No dialog: the user over there is asked when the file comes. */
  async function saveTarget(
    { caller, targets }: PeerCall,
    { defaultPath }: SaveDialogOptions,
  ): Promise<string> {
    const saves = savesFolder ?? (await privateTempDir(['tarn-peer-saves']));
    const folder = join(saves, randomUUID());
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const name = defaultPath.split(/[/\\]+/).findLast(segment => !/^\.{0,2}$/.test(segment));
    const target = join(folder, name ?? 'download');
    pending.set(target, caller);
    targets.add(target);
    return target;
  }

  async function deliver({ request }: PeerCaller, path: string): Promise<void> {
    pending.delete(path);
    const folder = dirname(path);
    try {
      const bytes = await readInside(path, [await realpath(folder)], PEER_FILE_BYTES_MAX);
      if (!bytes) throw new VerdalError('remote-save-too-large');
      const file = { name: basename(path), data: bytes.toString('base64') };
      await request('shell.saveFile', file, DIALOG_MS);
    } finally {
      await removeFolder(folder);
    }
  }

  /** What was never written in the end, or never handed over. */
  function dropLater(targets: ReadonlySet<string>): void {
    if (![...targets].some(target => pending.has(target))) return;
    setTimeout(() => {
      for (const target of targets) {
        if (pending.delete(target)) void removeFolder(dirname(target));
      }
    }, ABANDONED_SAVE_MS).unref();
  }
}

async function showBox({ caller }: PeerCall, options: MessageBoxOptions): Promise<number> {
  const { kind, title, message, detail = '', buttons, defaultButton, cancelButton } = options;
  const box = {
    type: kind,
    title,
    message,
    detail,
    buttons,
    ...(defaultButton !== undefined && { defaultId: defaultButton }),
    ...(cancelButton !== undefined && { cancelId: cancelButton }),
  };
  const answer = await caller.request('shell.messageBox', { box }, DIALOG_MS);
  const pressed = answeredButton.safeParse(answer).data?.response ?? buttons.length;
  return pressed < buttons.length ? pressed : (cancelButton ?? buttons.length - 1);
}

async function pickPaths(
  { caller }: PeerCall,
  { select, several }: OpenDialogOptions,
): Promise<readonly string[]> {
  const files = several ? 'files' : 'file';
  const kind = select === 'folders' ? 'folder' : files;
  const answer = await caller.request('shell.openDialog', { kind }, DIALOG_MS);
  return answeredPaths.safeParse(answer).data?.paths ?? [];
}

async function openLink({ caller }: PeerCall, url: string): Promise<void> {
  await caller.request('shell.openExternal', { url });
}

async function refuse(): Promise<never> {
  throw new VerdalError(NO_LOCAL_APPS);
}

async function removeFolder(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true }).catch(() => {});
}
