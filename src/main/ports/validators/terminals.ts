import { integer } from './ipc-validate.ts';

export const cols = termSize('cols');
export const rows = termSize('rows');

/** In characters. */
function termSize(name: string): (value: unknown) => number {
  return value => integer(value, 2, 1000, `${name} is not a terminal size`);
}
