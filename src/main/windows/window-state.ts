/** Remembers where the window moved or closed last stood, for the next one. */
import { readFileSync } from 'node:fs';
import { z } from 'zod';
import { writeFileAtomicSync } from '../../shared/node/atomic-write.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import type { PlacedWindow } from './window-placement.ts';

const SAVE_DELAY_MS = 500;

const position = z.number().transform(Math.round);
const length = z.number().positive().transform(Math.round);
const savedWindow = z.object({
  bounds: z.object({ x: position, y: position, width: length, height: length }),
  maximized: z.boolean().catch(false),
});

/** Nothing when there is no file or it makes no sense: the window then opens at its first place. */
export function readSavedWindow(file: string): PlacedWindow | undefined {
  try {
    return savedWindow.parse(JSON.parse(readFileSync(file, 'utf8')));
  } catch {
    return undefined;
  }
}

/** `awaitsMaximizing` tells of a window that will be maximised when it is first shown. */
export function trackWindowState(
  window: ShellWindow,
  file: string,
  awaitsMaximizing: () => boolean,
): void {
  let timer: NodeJS.Timeout | undefined;
  const save = () => {
    clearTimeout(timer);
    const { normalBounds, maximized } = window.state;
    writeState(file, { bounds: normalBounds, maximized: maximized || awaitsMaximizing() });
  };
  window.events.subscribe(({ type }) => {
    switch (type) {
      case 'resized':
      case 'moved':
      case 'maximized':
      case 'unmaximized':
        clearTimeout(timer);
        timer = setTimeout(save, SAVE_DELAY_MS);
        break;
      case 'closed':
        save();
    }
  });
}

function writeState(file: string, state: PlacedWindow): void {
  try {
    writeFileAtomicSync(file, JSON.stringify(state), { syncDirectory: false });
  } catch {
    // The next window then opens where an earlier one stood.
  }
}
