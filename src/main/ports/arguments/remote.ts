import { remoteBrowserActionSchema } from '../../../domain/browser/remote-browser-schema.ts';
import type { FamilyParsers } from '../argument-parser.ts';
import { pagePoint } from '../validators/browser-panel.ts';
import { chatId } from '../validators/port-parsers.ts';

export const REMOTE_ARGUMENTS = {
  browserView: [chatId],
  browserAction: [chatId, value => remoteBrowserActionSchema.parse(value)],
  browserElement: [chatId, pagePoint, pagePoint],
  browserElementBox: [chatId, pagePoint, pagePoint],
} as const satisfies FamilyParsers<'remote'>;
