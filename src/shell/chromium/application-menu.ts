/** The application's menu as far as a window has one: by the keys that choose from it. */
import type { MenuItem, WindowAction } from '../menu.ts';
import { menuShortcut } from '../page/shortcut-name.ts';

/** The keys of what every application has. Those that edit text are the browser's own. */
const WINDOW_KEYS: Readonly<Record<WindowAction, readonly string[]>> = {
  'actual-size': ['Mod+0'],
  'zoom-in': ['Mod+=', 'Mod++', 'Mod+Shift++', 'Mod+Shift+='],
  'zoom-out': ['Mod+-'],
  'full-screen': ['F11'],
  minimize: ['Mod+m'],
  'zoom-window': [],
  'developer-tools': ['Mod+Shift+i'],
};

export class ApplicationMenu {
  readonly #choices = new Map<string, (() => void) | WindowAction>();

  set(menu: readonly MenuItem[]): void {
    this.#choices.clear();
    this.#add(menu);
  }

  /** `act` does to the window in front what an entry asks of it. */
  press(keys: string, act: (action: WindowAction) => void): void {
    const choice = this.#choices.get(keys);
    if (typeof choice === 'string') act(choice);
    else choice?.();
  }

  #add(items: readonly MenuItem[]): void {
    for (const item of items) {
      if (item.kind === 'menu') this.#add(item.items);
      if (item.kind === 'command' && item.shortcut) {
        this.#choices.set(menuShortcut(item.shortcut), item.run);
      }
      if (item.kind === 'standard' && isWindowAction(item.action)) {
        for (const keys of WINDOW_KEYS[item.action]) this.#choices.set(keys, item.action);
      }
    }
  }
}

function isWindowAction(action: string): action is WindowAction {
  return action in WINDOW_KEYS;
}
