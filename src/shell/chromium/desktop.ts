/** What a desktop does with windows, besides placing them. */
import { Emitter } from '../../shared/emitter.ts';
import type { Screens } from '../shell.ts';

export interface Desktop {
  /**
   * Takes hold of the window whose page opens with `token` in its address, once it appears. Asked
   * before that, it keeps the window unseen from the start.
   */
  hold(token: string): Promise<HeldWindow>;
  screens(): Promise<Screens>;
  close(): void;
}

export interface HeldWindow {
  /** The window may have been moved, resized, focused or put into another state. */
  readonly changed: Emitter<void>;
  /** Undefined where only the page can tell. */
  readonly focused: boolean | undefined;
  show(): Promise<void>;
  hide(): Promise<void>;
  /** Brings it to the front and gives it the keyboard. */
  activate(): Promise<void>;
}

const UNSEEN_SCREEN = { x: 0, y: 0, width: 1920, height: 1080 };

/** Windows that no screen shows. One of them at most has the focus, as elsewhere. */
export class UnseenDesktop implements Desktop {
  #focused: HeldWindow | undefined;

  async hold(): Promise<HeldWindow> {
    const focus = (window: HeldWindow | undefined) => {
      const changed = [this.#focused, window];
      this.#focused = window;
      for (const each of changed) each?.changed.emit();
    };
    const isFocused = () => this.#focused === held;
    const held: HeldWindow = {
      changed: new Emitter(),
      get focused() {
        return isFocused();
      },
      show: async () => focus(held),
      hide: async () => {
        if (isFocused()) focus(undefined);
      },
      activate: async () => focus(held),
    };
    return held;
  }

  async screens(): Promise<Screens> {
    return { workAreas: [UNSEEN_SCREEN], primary: UNSEEN_SCREEN };
  }

  close(): void {}
}
