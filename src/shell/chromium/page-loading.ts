/** Opens pages in a window and tells how that went. */
import { PageLoadError, type WindowEvent } from '../shell.ts';
import type { ProtocolSession } from './protocol-connection.ts';

/** The numbers under which browsers know the failures that a user may meet. */
const FAILURES: Readonly<Record<string, number>> = {
  'net::ERR_ABORTED': -3,
  'net::ERR_FILE_NOT_FOUND': -6,
  'net::ERR_TIMED_OUT': -7,
  'net::ERR_CONNECTION_RESET': -101,
  'net::ERR_CONNECTION_REFUSED': -102,
  'net::ERR_NAME_NOT_RESOLVED': -105,
  'net::ERR_ADDRESS_UNREACHABLE': -109,
};
const FAILED = -2;
/** An answer that only says that there is none, as for a file that is missing. */
const NO_PAGE = 'net::ERR_HTTP_RESPONSE_CODE_FAILURE';

/** Settles when the page has loaded with all that it names. */
export async function openPage(session: ProtocolSession, url: string): Promise<void> {
  const loaded = new Map<string, () => void>();
  const untilLoaded = (document: string) =>
    new Promise<void>(resolve => loaded.set(document, resolve));
  const stopListening = session.on('Page.lifecycleEvent', ({ loaderId, name }) => {
    if (name === 'load') loaded.get(loaderId)?.();
  });
  try {
    const { errorText, loaderId } = await session.send('Page.navigate', { url });
    if (errorText === NO_PAGE) throw new PageLoadError('net::ERR_FILE_NOT_FOUND');
    if (errorText) throw new PageLoadError(errorText);
    // Without a new document it was a step within the page, which loads nothing.
    if (loaderId) await untilLoaded(loaderId);
  } finally {
    stopListening();
  }
}

export function loadFailure(description: string): Extract<WindowEvent, { type: 'load-failed' }> {
  return { type: 'load-failed', code: FAILURES[description] ?? FAILED, description };
}
