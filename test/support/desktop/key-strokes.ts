/**
 * Strikes the keys of an X11 keyboard by their numbers. Other tools name signs instead, and leave the
 * layout that the user has chosen to write them.
 */
import type { XTest } from 'x11';
import { X11Connection } from '../../../src/shell/system/x11-connection.ts';
import type { Chord } from './keyboard-layouts.ts';

const [DOWN, UP] = [2, 3] as const;
/** Nobody strikes faster. */
const PAUSE_MS = 5;

export async function strikeKeys(display: string, chords: readonly Chord[]): Promise<void> {
  const connection = await X11Connection.open(display);
  try {
    const keyboard = await connection.ask<XTest>((client, answer) =>
      client.require('xtest', answer),
    );
    for (const chord of chords) {
      for (const key of chord) keyboard.FakeInput(DOWN, key, PAUSE_MS, 0, 0, 0);
      for (const key of chord.toReversed()) keyboard.FakeInput(UP, key, PAUSE_MS, 0, 0, 0);
    }
    // The server answers when it has done all that came before.
    await connection.readNumbers(connection.root, '_NET_WORKAREA');
  } finally {
    connection.close();
  }
}
