/**
 * What a title says of a call's input: masked before anything is cut off, since half a secret would
 * no longer be found, and nothing when it is blank.
 */
import { lastSegment } from '../../../../domain/files/file-names.ts';
import { cutText, cutWithEllipsis } from '../../../../shared/plain-text.ts';
import { redactSecrets } from '../../log/secrets.ts';

const CAPTION_LENGTH = 80;
const UNREADABLE_URL_LENGTH = 40;
const PREVIEW_PROTOCOL = 'tarn-preview:';

export function wordsOf(value: unknown): string | undefined {
  return typeof value === 'string' ? redactSecrets(value).trim() || undefined : undefined;
}

export function fileNameOf(path: unknown): string | undefined {
  const words = wordsOf(path);
  return words && (lastSegment(words) || words);
}

export function queryOf(value: unknown): string | undefined {
  const words = wordsOf(value);
  return words && cutText(words, CAPTION_LENGTH);
}

/** The command's first line. */
export function commandCaption(command: unknown): string | undefined {
  const line = wordsOf(command)?.split('\n', 1)[0]?.trim().replace(/\s+/g, ' ');
  return line && cutWithEllipsis(line, CAPTION_LENGTH);
}

/** The server of a page, or the file of a preview. */
export function shortUrl(address: unknown): string | undefined {
  const words = wordsOf(address);
  const url = words === undefined ? null : URL.parse(words);
  try {
    if (url?.protocol === PREVIEW_PROTOCOL) {
      return decodeURIComponent(url.pathname.slice(url.pathname.lastIndexOf('/') + 1)) || undefined;
    }
    if (url) return url.host || undefined;
  } catch {
    // A name that isn't encoded well is shown as it stands.
  }
  return words && cutText(words, UNREADABLE_URL_LENGTH);
}

export function isPreview(address: unknown): boolean {
  return wordsOf(address)?.startsWith(PREVIEW_PROTOCOL) ?? false;
}
