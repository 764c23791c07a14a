/** The Escape key of an X11 keyboard, wherever the user presses it. */
import { SerialQueue } from '../../shared/serial-queue.ts';
import type { StopKey } from '../shell.ts';
import type { X11Connection } from './x11-connection.ts';

const ESCAPE = 0xff1b;
const [FIRST_KEY, KEYS] = [8, 248];
const ASYNCHRONOUS = 1;
const [CAPS_LOCK, NUM_LOCK] = [2, 16];
/** Each counts on its own. With others Escape has a meaning for the desktop, which holds those. */
const LOCKS = [0, CAPS_LOCK, NUM_LOCK, CAPS_LOCK | NUM_LOCK];

interface HeldKey {
  readonly connection: X11Connection;
  readonly codes: readonly number[];
}

export class X11StopKey implements StopKey {
  readonly #display: string;
  #held: HeldKey | undefined;
  readonly #steps = new SerialQueue();

  constructor(display: string) {
    this.#display = display;
  }

  arm(onPress: () => void): Promise<boolean> {
    return this.#steps.run(this.#display, async () => {
      await this.#release();
      const { X11Connection } = await import('./x11-connection.ts');
      const connection = await X11Connection.open(this.#display);
      try {
        const codes = await escapeKeys(connection);
        connection.events.subscribe(({ name }) => {
          if (name === 'KeyPress') onPress();
        });
        await Promise.all(
          codes.flatMap(code =>
            LOCKS.map(locks =>
              connection.ask<unknown>((client, answer) =>
                client.GrabKey(connection.root, 0, locks, code, ASYNCHRONOUS, ASYNCHRONOUS, answer),
              ),
            ),
          ),
        );
        this.#held = { connection, codes };
        return codes.length > 0;
      } catch {
        connection.close();
        return false;
      }
    });
  }

  disarm(): Promise<void> {
    return this.#steps.run(this.#display, () => this.#release());
  }

  async #release(): Promise<void> {
    const held = this.#held;
    this.#held = undefined;
    if (!held) return;
    const { connection, codes } = held;
    connection.send(client => {
      for (const code of codes) {
        for (const locks of LOCKS) client.UngrabKey(connection.root, code, locks);
      }
    });
    // The server answers when it has done all that came before.
    await connection.readNumbers(connection.root, '_NET_ACTIVE_WINDOW').catch(() => {});
    connection.close();
  }
}

async function escapeKeys(connection: X11Connection): Promise<readonly number[]> {
  const rows = await connection.ask<readonly (readonly number[])[]>((client, answer) =>
    client.GetKeyboardMapping(FIRST_KEY, KEYS, answer),
  );
  return rows.flatMap((row, index) => (row[0] === ESCAPE ? [FIRST_KEY + index] : []));
}
