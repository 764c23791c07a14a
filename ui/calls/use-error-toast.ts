import { useApp } from '../app/app-context.tsx';

/** For what was done in passing: there is no place of its own for its failure. */
export function useErrorToast(): (text: string) => void {
  const { toasts } = useApp();
  return text => toasts.toast(text, 'error');
}
