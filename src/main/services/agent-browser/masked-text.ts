/** Texts of pages without our secrets, also without one of which a cut has left only the beginning. */
import { cutText } from '../../../shared/plain-text.ts';
import { redactSecrets } from '../log/secrets.ts';

const CUT = '…';

export function maskedBeginning(text: string, maximum: number): string {
  if (text.length <= maximum) return redactSecrets(text);
  return redactSecrets(cutText(text, maximum), [], true) + CUT;
}

/** For a text that may have been cut in the page. */
export function masked(text: string): string {
  return text.endsWith(CUT)
    ? redactSecrets(text.slice(0, -CUT.length), [], true) + CUT
    : redactSecrets(text);
}
