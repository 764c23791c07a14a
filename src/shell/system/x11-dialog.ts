/** Dialogs of other programs that belong to a window of ours. */
import { type ProgramCall, type ProgramEnd, runProgram } from './run-program.ts';
import { bytesOf, X11Connection } from './x11-connection.ts';
import { KeptProperties } from './x11-kept-properties.ts';
import { programMark, searchWindow } from './x11-window-search.ts';

const SEARCH_LIMIT_MS = 30_000;

/**
 * Runs a program that shows one dialog. The window manager keeps it above its owner, also when the
 * user clicks there.
 */
export async function runDialog(
  call: ProgramCall,
  owner: number | undefined,
  signal?: AbortSignal,
): Promise<ProgramEnd> {
  const { DISPLAY: display } = process.env;
  if (owner === undefined || !display) return runProgram(call, signal);
  const connection = await X11Connection.open(display);
  try {
    return await runProgram(call, signal, program => {
      // It is a dialog without that as well, and may end before it has shown anything.
      attach(connection, program, owner).catch(error => connection.report(error));
    });
  } finally {
    connection.close();
  }
}

/** For good: while a dialog gets ready, its program may take the owner away again. */
async function attach(connection: X11Connection, program: number, owner: number): Promise<void> {
  const dialog = await searchWindow(connection, programMark(program), SEARCH_LIMIT_MS);
  const properties = new KeptProperties(connection, dialog);
  connection.events.subscribe(({ name, wid, atom }) => {
    if (name !== 'PropertyNotify' || wid !== dialog || atom === undefined) return;
    properties.onChange(atom).catch(error => connection.report(error));
  });
  const data = bytesOf([owner]);
  properties.keep({ name: 'WM_TRANSIENT_FOR', type: 'WINDOW', format: 32, data });
}
