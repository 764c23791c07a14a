import type { PreviewServer } from '../../domain/preview-servers/preview-server.ts';
import { errorMessageText } from '../texts/error-texts.ts';
import type { Translator } from '../texts/translator.ts';

/** How a server stands, and why. */
export function serverStatusText(
  t: Translator,
  { status, exitCode, error }: Pick<PreviewServer, 'status' | 'exitCode' | 'error'>,
): string {
  const line =
    status === 'exited' && exitCode === null
      ? t('activity.server.exitedNoCode')
      : t(`activity.server.${status}`, { code: exitCode ?? '' });
  return error ? `${line} · ${errorMessageText(t, error)}` : line;
}
