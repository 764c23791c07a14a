/**
 * Uses the keyboard and the pointer of an X11 screen. Keys have their numbers: other tools name signs
 * instead, and leave the layout that the user has chosen to write them.
 */
import type { XTest } from 'x11';
import { X11Connection } from '../../../src/shell/system/x11-connection.ts';
import type { Chord } from './keyboard-layouts.ts';

const KEY = { down: 2, up: 3 } as const;
const BUTTON = { down: 4, up: 5 } as const;
const MOVE = 6;
/** Nobody strikes faster. */
const PAUSE_MS = 5;

/** 1 is the left one, 3 the right one. */
type MouseButton = 1 | 3;

export type PointerStep =
  | { readonly x: number; readonly y: number }
  | { readonly down: MouseButton }
  | { readonly up: MouseButton };

export function strikeKeys(display: string, chords: readonly Chord[]): Promise<void> {
  return withInput(display, input => {
    for (const chord of chords) {
      for (const key of chord) input.FakeInput(KEY.down, key, PAUSE_MS, 0, 0, 0);
      for (const key of chord.toReversed()) input.FakeInput(KEY.up, key, PAUSE_MS, 0, 0, 0);
    }
  });
}

export function usePointer(display: string, steps: readonly PointerStep[]): Promise<void> {
  return withInput(display, input => {
    for (const step of steps) {
      if ('x' in step) input.FakeInput(MOVE, 0, PAUSE_MS, 0, step.x, step.y);
      else if ('down' in step) input.FakeInput(BUTTON.down, step.down, PAUSE_MS, 0, 0, 0);
      else input.FakeInput(BUTTON.up, step.up, PAUSE_MS, 0, 0, 0);
    }
  });
}

async function withInput(display: string, use: (input: XTest) => void): Promise<void> {
  const connection = await X11Connection.open(display);
  try {
    use(await connection.ask<XTest>((client, answer) => client.require('xtest', answer)));
    // The server answers when it has done all that came before.
    await connection.readNumbers(connection.root, '_NET_WORKAREA');
  } finally {
    connection.close();
  }
}
