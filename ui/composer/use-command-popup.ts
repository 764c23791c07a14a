/** Offers the saved commands while the user types the name of one. */
import { useState } from 'react';
import type { PopupList } from '../../src/application/composer/composer-keys.ts';
import { matchingCommands } from '../../src/application/composer/expand-command.ts';
import type { TaskCommand } from '../../src/shared/agent-options-schema.ts';
import { useStore } from '../app/app-context.tsx';
import { useSettingsSectionOpener } from '../settings/use-settings-section-opener.ts';

export interface CommandPopup extends PopupList {
  readonly matching: readonly TaskCommand[];
}

/** Null while there is nothing to offer. */
export function useCommandPopup(
  text: string,
  setText: (text: string) => void,
): CommandPopup | null {
  const commands = useStore(state => state.settings.commands);
  // What the user did to the list counts only until the text changes.
  const [touched, setTouched] = useState<{ text: string; active: number | null } | null>(null);
  if (touched && touched.text !== text) setTouched(null);
  const matching = matchingCommands(text, commands ?? []);
  const active = touched?.text === text ? touched.active : 0;
  // Whoever has no such command yet is led to where they are made.
  const canManage = useSettingsSectionOpener('commands') !== null;
  if (!matching || active === null || (matching.length === 0 && !canManage)) return null;
  return {
    matching,
    count: matching.length,
    active: Math.max(0, Math.min(active, matching.length - 1)),
    move: index => setTouched({ text, active: index }),
    dismiss: () => setTouched({ text, active: null }),
    pick(index) {
      const command = matching[index];
      if (command) setText(`/${command.name} `);
    },
  };
}
