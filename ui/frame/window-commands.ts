/** What the application's menu and the keys of the whole window do, wherever the focus is. */
import { useEffect } from 'react';
import type { AppCore } from '../../src/application/app/app-core.ts';
import { shortcutKey } from '../../src/shared/shortcut-key.ts';
import { useApp } from '../app/app-context.tsx';
import { useWindowKeys } from '../app/use-window-keys.ts';

interface Shortcut {
  /** With Ctrl or Cmd held. */
  readonly matches: (event: KeyboardEvent) => boolean;
  readonly run: (app: AppCore) => unknown;
}

const SHORTCUTS: readonly Shortcut[] = [
  { matches: isNewTaskKey, run: app => app.newTask() },
  { matches: event => shortcutKey(event) === ',', run: app => app.openSettings() },
  { matches: event => shortcutKey(event) === 'k', run: app => app.openSearch() },
  { matches: event => shortcutKey(event) === '[', run: app => app.navigation.goBack() },
  { matches: event => shortcutKey(event) === ']', run: app => app.navigation.goForward() },
  { matches: event => shortcutKey(event) === '\\', run: app => app.workspace.toggleWorkspace() },
];

export function WindowCommands({ enabled }: { readonly enabled: boolean }): null {
  const app = useApp();
  useGlobalShortcuts(enabled);
  useEffect(
    () =>
      app.window.onCommand(command => {
        if (command === 'settings') app.openSettings();
        if (command === 'about') app.openSettings('about');
        if (command === 'check-updates') {
          app.openSettings('about');
          void app.updates.checkForUpdates();
        }
        if (!enabled) return;
        if (command === 'new-task') app.newTask();
        if (command === 'new-project') {
          app.patchUi({ projectEditorOpen: true, settingsOpen: false, searchOpen: false });
        }
      }),
    [app, enabled],
  );
  useEffect(() => app.window.onOpenSettings(() => app.openSettings()), [app]);
  return null;
}

function useGlobalShortcuts(enabled: boolean): void {
  const app = useApp();
  useWindowKeys(event => {
    if (event.defaultPrevented || !(event.ctrlKey || event.metaKey)) return;
    const shortcut = SHORTCUTS.find(({ matches }) => matches(event));
    if (!shortcut) return;
    event.preventDefault();
    shortcut.run(app);
  }, enabled);
}

function isNewTaskKey(event: KeyboardEvent): boolean {
  return shortcutKey(event) === 'n' && !event.shiftKey && !event.altKey;
}
