/** Why the tools for office documents aren't there. They word it for the log, and in English. */
import type { Translator } from './translator.ts';

const AREA = /^documents: /;
const MISSING_PACKAGES = /^documents: some packages are missing; install [^:]+: (?<how>.+)$/s;

export function documentToolsErrorText(t: Translator, message: string): string {
  const how = MISSING_PACKAGES.exec(message)?.groups?.how;
  if (how) return t('files.document.missingPackages', { how });
  return t('files.document.toolsFailed', { error: message.replace(AREA, '') });
}
