/** Moves the pointer of an X11 screen and presses its buttons, as the user's hand does. */
import type { XTest } from 'x11';
import type { X11Connection } from '../../../../../shell/system/x11-connection.ts';
import type { PointRequest } from '../host-backend.ts';

const [PRESS, RELEASE, MOVE] = [4, 5, 6];

export class X11Pointer {
  readonly #connection: X11Connection;
  readonly #hand: XTest;

  private constructor(connection: X11Connection, hand: XTest) {
    this.#connection = connection;
    this.#hand = hand;
  }

  static async of(connection: X11Connection): Promise<X11Pointer> {
    const hand = await connection.ask<XTest>((client, answer) => client.require('xtest', answer));
    return new X11Pointer(connection, hand);
  }

  async moveTo({ x, y }: PointRequest): Promise<void> {
    this.#hand.FakeInput(MOVE, 0, 0, this.#connection.root, x, y);
    await this.#done();
  }

  async press(button: number, times: number, pauseMs: number): Promise<void> {
    for (let time = 0; time < times; time += 1) {
      this.#hand.FakeInput(PRESS, button, time === 0 ? 0 : pauseMs, 0, 0, 0);
      this.#hand.FakeInput(RELEASE, button, 0, 0, 0, 0);
    }
    await this.#done();
  }

  /** The server answers when it has done all that came before. */
  async #done(): Promise<void> {
    await this.#connection.readNumbers(this.#connection.root, '_NET_ACTIVE_WINDOW');
  }
}
