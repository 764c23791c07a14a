/** Menus, wherever the shell shows them: at the tray, over a page, or nowhere but by their keys. */
export type MenuItem = MenuLine | MenuCommand | MenuStandardAction | Submenu;

/** Parts the items before it from those after it. */
export interface MenuLine {
  readonly kind: 'line';
}

export interface MenuCommand {
  readonly kind: 'command';
  readonly label: string;
  readonly enabled?: boolean;
  /** Such as "CmdOrCtrl+Shift+N": Cmd on macOS, Ctrl elsewhere. */
  readonly shortcut?: string;
  readonly run: () => void;
}

/** What every application has, done by the shell itself. */
export interface MenuStandardAction {
  readonly kind: 'standard';
  readonly label: string;
  readonly enabled?: boolean;
  /** For what can be on or off. */
  readonly checked?: boolean;
  readonly action: StandardAction;
}

interface Submenu {
  readonly kind: 'menu';
  readonly label: string;
  readonly items: readonly MenuItem[];
}

export type StandardAction = EditAction | WindowAction | SystemAction;

/** Done to the text that has the focus. */
export type EditAction =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'paste-plain'
  | 'delete'
  | 'select-all'
  | 'check-spelling';

/** Done to the window in front. */
export type WindowAction =
  | 'actual-size'
  | 'zoom-in'
  | 'zoom-out'
  | 'full-screen'
  | 'minimize'
  | 'zoom-window'
  | 'developer-tools';

/** Only the menus of macOS have them. */
type SystemAction =
  | 'services'
  | 'hide'
  | 'hide-others'
  | 'show-all'
  | 'show-substitutions'
  | 'smart-quotes'
  | 'smart-dashes'
  | 'text-replacement'
  | 'start-speaking'
  | 'stop-speaking'
  | 'all-to-front';

export const MENU_LINE: MenuLine = { kind: 'line' };
