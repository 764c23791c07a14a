import { isRecord } from '../../../../../shared/unknown-values.ts';
import type { ScreenRect } from '../host-backend.ts';
import type { FindExecutable } from '../shared/find-executable.ts';
import type { RunFile } from '../shared/run-file.ts';
import { numberOf } from '../shared/script-answers.ts';

/** In points; the first one is the primary display. */
export interface DisplayInfo extends ScreenRect {
  /** Image pixels for each point. */
  readonly backingScale: number;
}

export const MACOS_PROBE_TIMEOUT_MS = 10_000;

/** The system measures upwards from the lower edge of the primary display, and we downwards from its upper one. */
const SCREENS_SCRIPT = `
ObjC.import('AppKit');
const screens = ObjC.unwrap($.NSScreen.screens);
const top = screens[0].frame.size.height;
JSON.stringify(screens.map(screen => {
  const { origin, size } = screen.frame;
  return {
    x: origin.x,
    y: top - (origin.y + size.height),
    width: size.width,
    height: size.height,
    backingScale: screen.backingScaleFactor,
  };
}));`;

/** Empty when they can't be read. */
export async function readDisplays(
  run: RunFile,
  findExecutable: FindExecutable,
): Promise<readonly DisplayInfo[]> {
  const osascript = await findExecutable('osascript');
  if (!osascript) return [];
  const words = ['-l', 'JavaScript', '-e', SCREENS_SCRIPT];
  const { code, stdout } = await run(osascript, words, { timeoutMs: MACOS_PROBE_TIMEOUT_MS });
  return code === 0 ? parseDisplays(stdout) : [];
}

function parseDisplays(output: string): readonly DisplayInfo[] {
  let screens: unknown;
  try {
    screens = JSON.parse(output);
  } catch {
    return [];
  }
  if (!Array.isArray(screens)) return [];
  return screens.filter(isRecord).flatMap(({ x, y, width, height, backingScale }) =>
    typeof width === 'number'
      ? [
          {
            x: Math.round(numberOf(x)),
            y: Math.round(numberOf(y)),
            width: Math.round(width),
            height: Math.round(numberOf(height)),
            backingScale: numberOf(backingScale) || 1,
          },
        ]
      : [],
  );
}

/** The smallest rectangle that holds them all. */
export function unionOf(displays: readonly ScreenRect[]): ScreenRect {
  const x = Math.min(...displays.map(display => display.x));
  const y = Math.min(...displays.map(display => display.y));
  const right = Math.max(...displays.map(display => display.x + display.width));
  const bottom = Math.max(...displays.map(display => display.y + display.height));
  return { x, y, width: right - x, height: bottom - y };
}
