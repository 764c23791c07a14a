/** Writes what an X11 screen shows as a PNG file, windows of other programs included. */
import { writeFileSync } from 'node:fs';
import { encodePng } from '../../../src/main/services/host-bridge/backends/linux/picture.ts';
import { captureScreen } from '../../../src/main/services/host-bridge/backends/linux/x11-capture.ts';
import { X11Connection } from '../../../src/shell/system/x11-connection.ts';

export async function takePicture(display: string, file: string): Promise<void> {
  const connection = await X11Connection.open(display);
  try {
    const { picture } = await captureScreen(connection);
    writeFileSync(file, await encodePng(picture));
  } finally {
    connection.close();
  }
}
