import { useEffect, useEffectEvent } from 'react';
import type { ClientPlatform } from '../../../../src/application/ports/capabilities.ts';
import { macShortcutText } from '../../../../src/application/texts/shortcut-labels.ts';
import type { Translator } from '../../../../src/application/texts/translator.ts';

const ANNOTATE_SHORTCUT = 'Ctrl+Shift+S';

/** Calls `start` while `enabled` says so; the key is the same one in every layout. */
export function useAnnotateShortcut(enabled: () => boolean, start: () => void): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    const { ctrlKey, metaKey, shiftKey, code } = event;
    if (!(ctrlKey || metaKey) || !shiftKey || code !== 'KeyS' || !enabled()) return;
    event.preventDefault();
    event.stopPropagation();
    start();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => press(event);
    // The page that is to be marked up keeps all keys to itself once they have come to it.
    window.addEventListener('keydown', listener, { capture: true });
    return () => window.removeEventListener('keydown', listener, { capture: true });
  }, []);
}

export function annotateStartLabel(t: Translator, platform: ClientPlatform): string {
  return `${t('browser.annotate.start')} (${annotateShortcutText(platform)})`;
}

export function annotateShortcutText(platform: ClientPlatform): string {
  return macShortcutText(ANNOTATE_SHORTCUT, platform);
}
