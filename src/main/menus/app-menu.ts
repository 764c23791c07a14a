import type { WindowCommand } from '../../shared/ipc.ts';
import { MENU_LINE, type MenuItem, type StandardAction } from '../../shell/menu.ts';
import { APP_MENU, labelsIn } from './menu-texts.ts';

/** What a choice in the menu asks for: the window's page does some of it. */
export type MenuChoice = WindowCommand | 'new-window' | 'hide' | 'quit';

/** The application's menu. Where the system shows none, its shortcuts work all the same. */
export function appMenuTemplate(
  isMac: boolean,
  development: boolean,
  language: string,
  run: (choice: MenuChoice) => void,
): readonly MenuItem[] {
  type Key = keyof typeof APP_MENU;
  const text = labelsIn(APP_MENU, language);
  const command = (key: Key, choice: MenuChoice, shortcut?: string): MenuItem => ({
    ...{ kind: 'command', label: text(key), run: () => run(choice) },
    ...(shortcut && { shortcut }),
  });
  const standard = (key: Key, action: StandardAction): MenuItem => ({
    ...{ kind: 'standard', label: text(key), action },
  });
  const menu = (key: Key, ...items: readonly MenuItem[]): MenuItem => ({
    ...{ kind: 'menu', label: text(key), items },
  });
  const application: MenuItem = {
    kind: 'menu',
    label: 'Tarn Verdal',
    items: [
      command('about', 'about'),
      MENU_LINE,
      command('settings', 'settings', 'CmdOrCtrl+,'),
      command('updates', 'check-updates'),
      MENU_LINE,
      standard('services', 'services'),
      MENU_LINE,
      standard('hide', 'hide'),
      standard('hideOthers', 'hide-others'),
      standard('unhide', 'show-all'),
      MENU_LINE,
      command('quit', 'quit', 'CmdOrCtrl+Q'),
    ],
  };
  const macEditing = [
    MENU_LINE,
    menu(
      'substitutions',
      standard('showSubstitutions', 'show-substitutions'),
      MENU_LINE,
      standard('smartQuotes', 'smart-quotes'),
      standard('smartDashes', 'smart-dashes'),
      standard('replacement', 'text-replacement'),
    ),
    menu(
      'speech',
      standard('startSpeaking', 'start-speaking'),
      standard('stopSpeaking', 'stop-speaking'),
    ),
  ];
  return [
    ...(isMac ? [application] : []),
    menu(
      'file',
      command('task', 'new-task', 'CmdOrCtrl+N'),
      command('window', 'new-window', 'CmdOrCtrl+Shift+N'),
      command('project', 'new-project', 'CmdOrCtrl+Alt+N'),
      MENU_LINE,
      command('close', 'hide', 'CmdOrCtrl+W'),
      ...(isMac ? [] : [command('settings', 'settings'), command('quit', 'quit')]),
    ),
    menu(
      'edit',
      standard('undo', 'undo'),
      standard('redo', 'redo'),
      MENU_LINE,
      standard('cut', 'cut'),
      standard('copy', 'copy'),
      standard('paste', 'paste'),
      standard('pastePlain', 'paste-plain'),
      standard('delete', 'delete'),
      standard('all', 'select-all'),
      ...(isMac ? macEditing : []),
    ),
    menu(
      'view',
      standard('zoom', 'actual-size'),
      standard('zoomIn', 'zoom-in'),
      standard('zoomOut', 'zoom-out'),
      MENU_LINE,
      standard('fullscreen', 'full-screen'),
      ...(development ? [standard('dev', 'developer-tools')] : []),
    ),
    menu(
      'windows',
      standard('minimize', 'minimize'),
      standard('zoomWindow', 'zoom-window'),
      ...(isMac ? [MENU_LINE, standard('front', 'all-to-front')] : []),
    ),
  ];
}
