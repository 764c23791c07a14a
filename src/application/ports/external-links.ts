import type { ControllerDeps } from '../app/controller-deps.ts';

const ADDRESS_MAX = 2048;

/** Whether the text is an address that a browser may be sent to. */
export function isWebUrlText(text: string): boolean {
  return text.length <= ADDRESS_MAX && /^https?:\/\/\S*$/i.test(text);
}

/** Opens a page outside the application; says so to the user when that fails. */
export async function openExternalUrl(
  { shell, toasts }: Pick<ControllerDeps, 'shell' | 'toasts'>,
  url: string,
): Promise<boolean> {
  const opened = await shell.openExternal(url).catch(() => false);
  if (!opened) toasts.toastKey('error.openExternal', 'error');
  return opened;
}
