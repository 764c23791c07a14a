/** What the style sheets read on the document: theme, density, language and platform. */
import { useLayoutEffect } from 'react';
import { useCapabilities, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';

const DARK_SYSTEM = '(prefers-color-scheme: dark)';

export function systemTheme(): 'dark' | 'light' {
  return matchMedia(DARK_SYSTEM).matches ? 'dark' : 'light';
}

/** Set before the screens are painted: no picture shows them in the wrong colours. */
export function useDocumentAppearance(): void {
  const theme = useStore(state => state.settings.theme);
  const density = useStore(state => state.settings.density);
  const { language } = useT();
  const { clientPlatform } = useCapabilities();

  useLayoutEffect(() => {
    const apply = () => {
      document.documentElement.dataset.theme =
        theme === 'dark' || theme === 'light' ? theme : systemTheme();
    };
    apply();
    const system = matchMedia(DARK_SYSTEM);
    system.addEventListener('change', apply);
    return () => system.removeEventListener('change', apply);
  }, [theme]);

  useLayoutEffect(() => {
    const page = document.documentElement;
    page.dataset.density = density === 'compact' ? 'compact' : 'comfortable';
    page.dataset.platform = clientPlatform;
    page.lang = language;
  }, [density, clientPlatform, language]);
}
