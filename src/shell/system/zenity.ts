/** The program that shows boxes and file dialogs on Linux desktops. */
import { systemLocale } from './locale.ts';
import { boundToUs, type ProgramCall, type ProgramEnd } from './run-program.ts';

/** At most 100 characters, up to a blank where there is one. */
const LINE_PARTS = /.{1,99}(?:\s|$)|.{1,100}/gu;
const MOST_LINES = 30;

/** Values belong behind the `=` of their option, where nothing in them can be taken for another. */
export function zenityCall(args: readonly string[]): ProgramCall {
  const language = systemLocale({ os: 'linux', env: process.env }).replace('-', '_');
  return boundToUs({
    program: 'zenity',
    args,
    env: {
      // In a locale that the system lacks it would refuse every letter beyond ASCII.
      LC_ALL: 'C.UTF-8',
      LANGUAGE: language,
      // Where our windows are, also on a Wayland desktop: no dialog can belong to them from there.
      GDK_BACKEND: 'x11,*',
    },
  });
}

/** It gives the same code when the user closes its box and when it cannot show one. */
export function wasClosed({ code, complaints }: ProgramEnd): boolean {
  return code === 1 && !/open display/i.test(complaints);
}

/** Boxes grow with their text, and their buttons must stay on the screen. */
export function foldText(text: string): string {
  const lines = text.split('\n').flatMap(line => line.match(LINE_PARTS) ?? ['']);
  return (lines.length > MOST_LINES ? [...lines.slice(0, MOST_LINES), '…'] : lines).join('\n');
}
