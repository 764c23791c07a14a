import type { OsFamily } from '../shell.ts';
import { boundToUs, type ProgramCall, windowsScript } from './run-program.ts';
import { runDialog } from './x11-dialog.ts';
import { foldText, wasClosed, zenityCall } from './zenity.ts';

/**
 * Works before any window of ours exists, and settles when the user has closed the box. What no
 * box can show goes to standard error. Its owner is a window on an X11 screen, where there is one.
 */
export async function showErrorBox(
  os: OsFamily,
  title: string,
  text: string,
  owner?: number,
): Promise<void> {
  for (const call of errorBoxCalls(os, title, foldText(text))) {
    if (await showsBox(os, call, owner)) return;
  }
  console.error(`${title}: ${text}`);
}

/** The first of them that can show the box is enough. */
export function errorBoxCalls(os: OsFamily, title: string, text: string): readonly ProgramCall[] {
  switch (os) {
    case 'linux':
      return [
        zenityCall(['--error', '--no-markup', `--title=${title}`, `--text=${text}`]),
        boundToUs({
          program: 'xmessage',
          args: ['-center', '-xrm', '*international: true', '-title', title, '-file', '-'],
          env: { LC_ALL: 'C.UTF-8' },
          input: text,
        }),
      ];
    case 'darwin': {
      const alert = 'display alert (item 1 of argv) message (item 2 of argv) as critical';
      const script = ['on run argv', alert, 'end run'].flatMap(line => ['-e', line]);
      return [{ program: 'osascript', args: [...script, title, text] }];
    }
    case 'win32': {
      const script = `
        Add-Type -AssemblyName System.Windows.Forms
        [System.Windows.Forms.MessageBox]::Show($env:BOX_TEXT, $env:BOX_TITLE, 'OK', 'Error')`;
      return [windowsScript(script, { BOX_TITLE: title, BOX_TEXT: text })];
    }
  }
}

async function showsBox(os: OsFamily, call: ProgramCall, owner?: number): Promise<boolean> {
  try {
    const end = await runDialog(call, owner);
    return end.code === 0 || (os === 'linux' && wasClosed(end));
  } catch {
    return false;
  }
}
