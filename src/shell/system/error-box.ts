import type { OsFamily } from '../shell.ts';
import { boundToUs, type ProgramCall, runProgram, windowsScript } from './run-program.ts';

/** At most 100 characters, up to a blank where there is one. */
const LINE_PARTS = /.{1,99}(?:\s|$)|.{1,100}/gu;
const MOST_LINES = 30;

/**
 * Works before any window of ours exists, and settles when the user has closed the box. What no
 * box can show goes to standard error.
 */
export async function showErrorBox(os: OsFamily, title: string, text: string): Promise<void> {
  for (const call of errorBoxCalls(os, title, foldText(text))) {
    if (await showsBox(os, call)) return;
  }
  console.error(`${title}: ${text}`);
}

/** The first of them that can show the box is enough. */
export function errorBoxCalls(os: OsFamily, title: string, text: string): readonly ProgramCall[] {
  switch (os) {
    case 'linux':
      return [
        boundToUs({
          program: 'zenity',
          args: ['--error', '--no-markup', `--title=${title}`, `--text=${text}`],
          // In a language that the system lacks it would refuse every letter beyond ASCII.
          env: { LC_ALL: 'C.UTF-8' },
        }),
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

async function showsBox(os: OsFamily, call: ProgramCall): Promise<boolean> {
  try {
    const { code, complaints } = await runProgram(call);
    // On Linux 1 also means that the user closed the box without pressing its button.
    return code === 0 || (os === 'linux' && code === 1 && !/open display/i.test(complaints));
  } catch {
    return false;
  }
}

/** Boxes grow with their text, and their button must stay on the screen. */
function foldText(text: string): string {
  const lines = text.split('\n').flatMap(line => line.match(LINE_PARTS) ?? ['']);
  return (lines.length > MOST_LINES ? [...lines.slice(0, MOST_LINES), '…'] : lines).join('\n');
}
