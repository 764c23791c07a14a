import { messageOf } from '../../../shared/unknown-values.ts';
import type { GuestPage } from '../../../shell/guest-pages.ts';
import { log } from '../log/log.ts';
import { textOf } from './protocol-calls.ts';

/** What the page shows, as a PNG file in base64. One that nobody has seen yet has to draw it first. */
export async function pictureOf(guest: GuestPage): Promise<string> {
  try {
    const picture = await guest.picture();
    if (picture.length > 0) return Buffer.from(picture).toString('base64');
    throw new Error('empty frame');
  } catch (error) {
    log(`browser: copying the frame failed: ${messageOf(error)}`);
  }
  const { data } = await guest.devtools.send('Page.captureScreenshot', {
    format: 'png',
    captureBeyondViewport: false,
  });
  const drawn = textOf(data);
  if (drawn === '') throw new Error('The page gave no picture');
  return drawn;
}
