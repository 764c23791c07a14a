/**
 * Writes on an X11 keyboard. Programs see keys, and what a key writes depends on the layout, on its
 * group and on Caps Lock: all three are set as needed and given back. Signs that stand on no key get
 * one that is free.
 */
import { setTimeout as pause } from 'node:timers/promises';
import library, { type XKeyboard, type XKeyboardState, type XTest } from 'x11';
import type { X11Connection } from '../../../../../shell/system/x11-connection.ts';
import { MODIFIERS, RETURN, SHIFT, signSymbol, TAB } from './key-names.ts';

const [DOWN, UP] = [2, 3];
const [FIRST_KEY, KEYS] = [8, 248];
const CORE_KEYBOARD = 0x100;
const LOCK = 2;
const SIGN_MARK = 0x01000000;
/** What programs need to read a key that is about to write something else. */
const SETTLE_MS = 400;

interface Key {
  readonly code: number;
  readonly group: number;
  readonly shifted: boolean;
}

export class X11Keyboard {
  readonly #connection: X11Connection;
  readonly #hand: XTest;
  readonly #state: XKeyboard;
  /** What stands on the keys, by its symbol. */
  #keys = new Map<number, readonly Key[]>();
  /** Keys that write nothing. */
  #free: number[] = [];
  /** Keys that write a sign which stood on none. */
  #lent = new Set<number>();

  private constructor(connection: X11Connection, hand: XTest, state: XKeyboard) {
    this.#connection = connection;
    this.#hand = hand;
    this.#state = state;
  }

  static async of(connection: X11Connection): Promise<X11Keyboard> {
    const [hand, state] = await Promise.all([
      connection.ask<XTest>((client, answer) => client.require('xtest', answer)),
      connection.ask<XKeyboard>((client, answer) => client.require('xkb', answer)),
    ]);
    await connection.ask<unknown>((_, answer) => state.UseExtension(1, 0, answer));
    return new X11Keyboard(connection, hand, state);
  }

  async type(text: string, msPerSign: number): Promise<void> {
    const signs = [...text.replace(/\r\n?/g, '\n')].map(symbolToType);
    await this.#within(LOCK, async group => {
      for (const part of await this.#parts(signs)) {
        await this.#provide(part);
        for (const sign of part)
          group = this.#strike([], this.#keyFor(sign, group), group, msPerSign);
        await this.#done();
      }
    });
  }

  /** Modifiers go down first, and up last. */
  async press(chords: readonly (readonly number[])[], pauseMs: number): Promise<void> {
    await this.#within(0, async group => {
      for (const chord of chords) {
        await this.#readKeys();
        await this.#provide(chord);
        const held = chord.filter(symbol => MODIFIERS.has(symbol));
        const others = chord.filter(symbol => !MODIFIERS.has(symbol));
        const codes = held.map(symbol => this.#keyFor(symbol, group).code);
        this.#down(codes, pauseMs);
        for (const symbol of others) {
          const delay = codes.length > 0 ? 0 : pauseMs;
          group = this.#strike(held, this.#keyFor(symbol, group), group, delay);
        }
        for (const code of codes.toReversed()) this.#hand.FakeInput(UP, code, 0, 0, 0, 0);
        await this.#done();
      }
    });
  }

  /** All pauses come first: whenever this process is killed, no key stays down. */
  #down(codes: readonly number[], delayMs: number): void {
    for (const [index, code] of codes.entries()) {
      this.#hand.FakeInput(DOWN, code, index === 0 ? delayMs : 0, 0, 0, 0);
    }
  }

  /** Gives the group in which the keyboard writes now. */
  #strike(held: readonly number[], key: Key, group: number, delayMs: number): number {
    const { code } = key;
    if (key.group !== group) this.#lock(0, 0, key.group);
    const shift = key.shifted && !held.includes(SHIFT) ? this.#keyFor(SHIFT, key.group).code : null;
    this.#down(shift === null ? [code] : [shift, code], delayMs);
    this.#hand.FakeInput(UP, code, 0, 0, 0, 0);
    if (shift !== null) this.#hand.FakeInput(UP, shift, 0, 0, 0, 0);
    return key.group;
  }

  /** Takes off the given locks, and gives back how the user had left them and the layout. */
  async #within(locks: number, work: (group: number) => Promise<void>): Promise<void> {
    const { lockedMods, lockedGroup } = await this.#connection.ask<XKeyboardState>((_, answer) =>
      this.#state.GetState(CORE_KEYBOARD, answer),
    );
    if (lockedMods & locks) this.#lock(locks, 0, lockedGroup);
    try {
      await work(lockedGroup);
    } finally {
      this.#lock(locks, lockedMods & locks, lockedGroup);
      await this.#done();
    }
  }

  #lock(modifiers: number, locked: number, group: number): void {
    this.#state.LatchLockState(CORE_KEYBOARD, modifiers, locked, true, group, 0, 0, false, 0);
  }

  async #readKeys(): Promise<void> {
    const rows = await this.#connection.ask<readonly (readonly number[])[]>((client, answer) =>
      client.GetKeyboardMapping(FIRST_KEY, KEYS, answer),
    );
    this.#keys = new Map();
    this.#free = [];
    this.#lent = new Set();
    for (const [index, row] of rows.entries()) {
      const code = FIRST_KEY + index;
      const written = new Set(row.filter(symbol => symbol !== 0));
      const [only = 0] = written;
      if (written.size === 0) this.#free.push(code);
      else if (written.size === 1 && only >= SIGN_MARK && only < 2 * SIGN_MARK)
        this.#lent.add(code);
      for (const [place, symbol] of row.slice(0, 4).entries()) {
        if (symbol !== 0) this.#note(symbol, { code, group: place >> 1, shifted: place % 2 === 1 });
      }
    }
  }

  #note(symbol: number, key: Key): void {
    const marked = marksOfSigns().get(symbol) ?? symbol;
    this.#keys.set(marked, [...(this.#keys.get(marked) ?? []), key]);
  }

  #keyFor(symbol: number, group: number): Key {
    const keys = this.#keys.get(symbol) ?? [];
    const key = keys.find(each => each.group === group) ?? keys[0];
    if (!key) throw new Error(`на клавиатуре нет клавиши 0x${symbol.toString(16)}`);
    return key;
  }

  /** No part needs more keys lent than there are. */
  async #parts(signs: readonly number[]): Promise<readonly (readonly number[])[]> {
    await this.#readKeys();
    const parts: number[][] = [[]];
    let borrowers = new Set<number>();
    for (const sign of signs) {
      if (!this.#keys.get(sign)?.some(({ code }) => !this.#lent.has(code))) borrowers.add(sign);
      if (borrowers.size > this.#free.length + this.#lent.size) {
        parts.push([]);
        borrowers = new Set([sign]);
      }
      parts.at(-1)?.push(sign);
    }
    return parts;
  }

  /** What a key was given stays there until another sign needs it: a program may be slow to read it. */
  async #provide(symbols: readonly number[]): Promise<void> {
    const missing = new Set(symbols.filter(symbol => !this.#keys.has(symbol)));
    if (missing.size === 0) return;
    const needed = new Set(symbols.flatMap(symbol => this.#keys.get(symbol) ?? []).map(keyCode));
    const lent = [...this.#lent].filter(code => !needed.has(code));
    if (missing.size > this.#free.length) await pause(SETTLE_MS);
    const codes = [...this.#free, ...lent];
    for (const symbol of missing) {
      const code = codes.shift();
      if (code === undefined) throw new Error('на клавиатуре нет свободных клавиш');
      await this.#connection.ask<unknown>((client, answer) =>
        client.ChangeKeyboardMapping(code, 2, [symbol, symbol], answer),
      );
    }
    await this.#readKeys();
  }

  /** The server answers when it has done all that came before. */
  async #done(): Promise<void> {
    await this.#connection.readNumbers(this.#connection.root, '_NET_ACTIVE_WINDOW');
  }
}

function keyCode({ code }: Key): number {
  return code;
}

function symbolToType(sign: string): number {
  if (sign === '\n') return RETURN;
  return sign === '\t' ? TAB : signSymbol(sign);
}

let marks: ReadonlyMap<number, number> | undefined;

/** Many signs have symbols of their own from before there was one table for all. */
function marksOfSigns(): ReadonlyMap<number, number> {
  marks ??= new Map(
    Object.values(library.keySyms).flatMap(({ code, description }) => {
      const [, sign] = /^\((.)\)/u.exec(description ?? '') ?? [];
      return sign && code < 0xfe00 ? [[code, signSymbol(sign)]] : [];
    }),
  );
  return marks;
}
