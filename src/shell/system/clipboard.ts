import { fileURLToPath } from 'node:url';
import type { OsFamily } from '../shell.ts';
import { askSystem } from './native/native-script.ts';
import { runOnItsOwn } from './run-program.ts';

/**
 * On Linux whoever copied something must stay to hand it out. The program for that does so until
 * something else is copied, so that people can also paste after they have closed the application.
 */
export async function writeClipboard(os: OsFamily, format: string, data: string): Promise<void> {
  if (os !== 'linux') {
    if (format !== 'text/uri-list') throw new Error(`the clipboard of ${os} takes no "${format}"`);
    await askSystem(os, 'copy-files', { paths: data.split('\r\n').map(url => fileURLToPath(url)) });
    return;
  }
  const code = await runOnItsOwn({
    program: 'xclip',
    args: ['-selection', 'clipboard', '-target', format, '-in'],
    input: data,
  });
  if (code !== 0) throw new Error(`the clipboard cannot be reached (xclip: ${code})`);
}
