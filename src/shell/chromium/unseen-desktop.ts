import { Emitter } from '../../shared/emitter.ts';
import type { Screens } from '../shell.ts';
import type { Desktop, HeldWindow } from './desktop.ts';

const SCREEN = { x: 0, y: 0, width: 1920, height: 1080 };

/** Holds the windows that no screen shows. One of them at most has the focus, as elsewhere. */
export class UnseenDesktop implements Desktop {
  readonly frameless = true;
  #focused: HeldWindow | undefined;

  async hold(): Promise<HeldWindow> {
    const isFocused = () => this.#focused === held;
    const held: HeldWindow = {
      changed: new Emitter(),
      get focused() {
        return isFocused();
      },
      setMinimumSize: async () => {},
      show: async () => this.#focus(held),
      hide: async () => {
        if (isFocused()) this.#focus(undefined);
      },
      activate: async () => this.#focus(held),
    };
    return held;
  }

  async screens(): Promise<Screens> {
    return { workAreas: [SCREEN], primary: SCREEN };
  }

  async pointer(): Promise<undefined> {}

  close(): void {}

  #focus(window: HeldWindow | undefined): void {
    const changed = [this.#focused, window];
    this.#focused = window;
    for (const each of changed) each?.changed.emit();
  }
}
