import type { FamilyParsers } from '../argument-parser.ts';
import { identifier, text } from '../validators/port-parsers.ts';
import { cols, rows } from '../validators/terminals.ts';

const WRITE_CHARS = 65_536;
const terminal = identifier('terminal');

export const TERMINAL_ARGUMENTS = {
  list: [identifier('chatId')],
  open: [identifier('chatId'), cols, rows],
  write: [terminal, text(WRITE_CHARS, 'data')],
  resize: [terminal, cols, rows],
  close: [terminal],
} as const satisfies FamilyParsers<'terminal'>;
