import { type FamilyParsers, nullable } from '../argument-parser.ts';
import {
  agentTabAction,
  annotationTarget,
  pagePoint,
  tabBounds,
} from '../validators/browser-panel.ts';
import { identifier } from '../validators/port-parsers.ts';

const chatId = identifier('chatId');

export const AGENT_BROWSER_ARGUMENTS = {
  state: [chatId],
  attach: [nullable(chatId), tabBounds],
  frame: [chatId],
  annotationFrame: [annotationTarget],
  inspectElement: [annotationTarget, pagePoint, pagePoint],
  elementBox: [annotationTarget, pagePoint, pagePoint],
  go: [chatId, agentTabAction],
} as const satisfies FamilyParsers<'agentBrowser'>;
