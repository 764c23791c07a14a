/** What a desktop does with a window, besides placing it. */
import { Emitter } from '../../shared/emitter.ts';

export interface WindowHolder {
  /** The window may have been moved, resized, focused or put into another state. */
  readonly changed: Emitter<void>;
  readonly focused: Promise<boolean>;
  show(): Promise<void>;
  hide(): Promise<void>;
  /** Brings it to the front and gives it the keyboard. */
  activate(): Promise<void>;
}

/** Windows that no screen shows. One of them has the focus, as on a desktop. */
export class UnseenDesktop {
  #focused: UnseenHolder | undefined;

  hold(): WindowHolder {
    return new UnseenHolder(this);
  }

  has(holder: UnseenHolder): boolean {
    return this.#focused === holder;
  }

  focus(holder: UnseenHolder | undefined): void {
    const previous = this.#focused;
    this.#focused = holder;
    previous?.changed.emit();
    holder?.changed.emit();
  }
}

class UnseenHolder implements WindowHolder {
  readonly changed = new Emitter<void>();
  readonly #desktop: UnseenDesktop;

  constructor(desktop: UnseenDesktop) {
    this.#desktop = desktop;
  }

  get focused(): Promise<boolean> {
    return Promise.resolve(this.#desktop.has(this));
  }

  async show(): Promise<void> {
    this.#desktop.focus(this);
  }

  async hide(): Promise<void> {
    if (this.#desktop.has(this)) this.#desktop.focus(undefined);
  }

  async activate(): Promise<void> {
    this.#desktop.focus(this);
  }
}
