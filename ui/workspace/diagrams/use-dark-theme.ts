import { useSyncExternalStore } from 'react';

/** Whether the window is dark now, whoever chose that. */
export function useDarkTheme(): boolean {
  return useSyncExternalStore(followTheme, isDark, () => false);
}

function followTheme(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange);
  observer.observe(document.documentElement, { attributeFilter: ['data-theme'] });
  return () => observer.disconnect();
}

function isDark(): boolean {
  return document.documentElement.dataset.theme === 'dark';
}
