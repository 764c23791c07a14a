/** By which names a program on a Linux desktop may be known. */
import { readFile, readlink } from 'node:fs/promises';
import { basename } from 'node:path';

/** Run programs of other names, which the process then bears itself. */
const INTERPRETER = /^(?:python|perl|ruby|node|java|electron|gjs|mono|wine|(?:ba|da|z)?sh$)/;

/** The likeliest first; none when the process can't be looked at. */
export async function programNames(pid: number): Promise<readonly string[]> {
  const [program, command] = await Promise.all([
    // A program that was updated while it runs counts as deleted.
    readlink(`/proc/${pid}/exe`).then(
      path => basename(path).replace(/ \(deleted\)$/, ''),
      () => '',
    ),
    // The kernel cuts it after 15 characters, and the program may change it.
    readFile(`/proc/${pid}/comm`, 'utf8').then(
      name => name.trim(),
      () => '',
    ),
  ]);
  const names = INTERPRETER.test(program) ? [command, program] : [program, command];
  return names.filter(name => name !== '');
}
