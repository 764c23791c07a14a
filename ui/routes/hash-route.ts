import { useSyncExternalStore } from 'react';

/** What a window shows at the top, chosen by the fragment of its address. */
export type HashRoute =
  | { readonly name: 'signin' | 'onboarding' | 'app' }
  | { readonly name: 'storybook'; readonly preset: string | null }
  | { readonly name: 'state'; readonly preset: string };

export function parseHashRoute(fragment: string): HashRoute {
  const [path = ''] = fragment.replace(/^#?\/?/, '').split('?');
  const [name, second = ''] = path.split('/');
  const preset = decoded(second);
  if (name === 'signin' || name === 'onboarding') return { name };
  if (name === 'storybook') return { name, preset: preset || null };
  if (name === 'state' && preset !== '') return { name, preset };
  return { name: 'app' };
}

function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
}

export function useHashRoute(): HashRoute {
  return parseHashRoute(useSyncExternalStore(onHashChange, () => location.hash));
}

function onHashChange(changed: () => void): () => void {
  addEventListener('hashchange', changed);
  return () => removeEventListener('hashchange', changed);
}
