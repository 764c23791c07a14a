/** What the menu of a text offers, and what its entries do. */
import type { EditAction, MenuItem } from '../menu.ts';
import type { ClickedText, DrawnItem } from '../page/drawn-menu.ts';
import type { WindowOptions } from '../shell.ts';
import type { Spelling } from '../system/spelling/spelling.ts';
import type { TextActions, TextPlace } from '../text-place.ts';
import type { ProtocolSession } from './protocol-connection.ts';

/** The browser's names for what it does to a text. */
const EDITING: Readonly<Record<Exclude<EditAction, 'check-spelling'>, string>> = {
  undo: 'undo',
  redo: 'redo',
  cut: 'cut',
  copy: 'copy',
  paste: 'paste',
  'paste-plain': 'pasteAndMatchStyle',
  delete: 'delete',
  'select-all': 'selectAll',
};

export class TextMenu {
  readonly #edit: (command: string) => void;
  readonly #spelling: Spelling;
  readonly #template: WindowOptions['textMenu'];
  readonly #actions: TextActions;
  #items: readonly MenuItem[] = [];
  #clicks = 0;

  /** `edit` does to the text what the browser knows under a name. */
  constructor(
    edit: (command: string) => void,
    spelling: Spelling,
    template: WindowOptions['textMenu'],
    replace: (word: string) => void,
  ) {
    this.#edit = edit;
    this.#spelling = spelling;
    this.#template = template;
    this.#actions = {
      replace,
      learn: word => {
        spelling.learn(word).catch(error => console.error('a word was not learned', error));
      },
      // Only macOS has definitions at hand, and keeps them to its own windows.
      define() {},
    };
  }

  async open({ word, ...text }: ClickedText): Promise<readonly DrawnItem[]> {
    this.#clicks += 1;
    const click = this.#clicks;
    const misspelling = word === undefined ? undefined : await this.#spelling.check(word);
    const lackingDictionary =
      word === undefined ? undefined : await this.#spelling.lackingFor(word);
    // Meanwhile the user has asked for another menu.
    if (click !== this.#clicks) return [];
    const place: TextPlace = {
      ...text,
      lackingDictionary,
      checksSpelling: this.#spelling.on,
      ...(word !== undefined && misspelling && { misspelled: { word, ...misspelling } }),
    };
    this.#items = this.#template?.(place, this.#actions) ?? [];
    return this.#items.map(item => {
      if (item.kind === 'line' || item.kind === 'menu') return null;
      const checked = item.kind === 'standard' ? item.checked : undefined;
      return { label: item.label, enabled: item.enabled !== false, checked };
    });
  }

  choose(entry: number): void {
    const item = this.#items[entry];
    if (item?.kind === 'command') item.run();
    if (item?.kind !== 'standard') return;
    if (item.action === 'check-spelling') this.#spelling.on = !this.#spelling.on;
    else if (item.action in EDITING) this.#edit(EDITING[item.action as keyof typeof EDITING]);
  }
}

/** As if a key was pressed that means this. */
export function editText(page: ProtocolSession, command: string): void {
  page.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] });
  page.tell('Input.dispatchKeyEvent', { type: 'keyUp' });
}
