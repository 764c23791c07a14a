import { type FamilyParsers, optional } from '../argument-parser.ts';
import { identifier } from '../validators/port-parsers.ts';
import { logLines, serverName } from '../validators/preview-servers.ts';

const chatId = identifier('chatId');

export const SERVERS_ARGUMENTS = {
  list: [chatId],
  start: [chatId, serverName],
  stop: [chatId, serverName],
  logs: [chatId, serverName, optional(logLines)],
} as const satisfies FamilyParsers<'servers'>;
