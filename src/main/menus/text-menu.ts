/** The menu that a click on a text opens. */
import {
  type EditAction,
  MENU_LINE,
  type MenuCommand,
  type MenuItem,
  type MenuStandardAction,
} from '../../shell/menu.ts';
import type { TextActions, TextPlace } from '../../shell/text-place.ts';
import { labelsIn, TEXT_MENU } from './menu-texts.ts';

const GUESSES_MAX = 5;
const QUOTED_MAX = 24;

/** Empty where nothing could be done. */
export function textContextMenuTemplate(
  place: TextPlace,
  isMac: boolean,
  language: string,
  actions: TextActions,
): readonly MenuItem[] {
  const { editable, misspelled, can } = place;
  const selection = place.selection.trim();
  if (!editable && selection === '') return [];
  const text = labelsIn(TEXT_MENU, language);
  const command = (label: string, run: () => void): MenuCommand => ({
    kind: 'command',
    label,
    run,
  });
  const edit = (key: keyof typeof TEXT_MENU, action: EditAction & keyof typeof can) =>
    ({ kind: 'standard', label: text(key), action, enabled: can[action] }) as const;
  const spelling: MenuStandardAction = {
    kind: 'standard',
    label: text('spelling'),
    action: 'check-spelling',
    checked: place.checksSpelling,
  };

  const hint = (label: string): MenuCommand => ({ ...command(label, () => {}), enabled: false });
  const lacking = place.lackingDictionary;

  const groups: (readonly MenuItem[])[] = [];
  if (editable && misspelled) {
    const { word, guesses } = misspelled;
    const offered = guesses.slice(0, GUESSES_MAX);
    groups.push(
      offered.length > 0
        ? offered.map(guess => command(guess, () => actions.replace(guess)))
        : [hint(text('noGuesses'))],
      [command(text('learn'), () => actions.learn(word))],
    );
  }
  if (isMac && selection !== '') {
    groups.push([
      command(
        text('lookUp').replace('{text}', () => quoted(selection)),
        actions.define,
      ),
    ]);
  }
  if (editable) {
    groups.push(
      [edit('undo', 'undo'), edit('redo', 'redo')],
      [edit('cut', 'cut'), edit('copy', 'copy'), edit('paste', 'paste')],
      [edit('all', 'select-all')],
      [...(lacking ? [hint(text('noDictionary').replace('{package}', lacking))] : []), spelling],
    );
  } else groups.push([edit('copy', 'copy')]);
  return groups.flatMap((group, index) => (index === 0 ? group : [MENU_LINE, ...group]));
}

function quoted(selection: string): string {
  const line = selection.replace(/\s+/g, ' ');
  return line.length > QUOTED_MAX ? `${line.slice(0, QUOTED_MAX).trimEnd()}…` : line;
}
