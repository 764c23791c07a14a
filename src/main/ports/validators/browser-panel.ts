/** The checks of where the Browser panel lies, and of what is done with its pages. */
import { z } from 'zod';
import type { AgentTabAction, AnnotationTarget } from '../../../domain/browser/agent-tab.ts';
import type { TabBounds } from '../../../shared/web-tabs.ts';
import { fail, folderId, formOf } from './ipc-validate.ts';

const PAGE_EDGE = 20_000;

const edge = z.number().min(-10_000).max(20_000);
const boundsSchema = z.strictObject({ x: edge, y: edge, width: edge, height: edge }).nullable();

const targetSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('agent'), chatId: z.unknown() }),
  z.strictObject({ kind: z.literal('tab'), contentsId: z.int().min(1) }),
]);

const tabActionSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('navigate'), url: z.string().min(1).max(8192) }),
  z.strictObject({ kind: z.enum(['back', 'forward', 'reload', 'stop', 'close']) }),
]);

/** Null while the panel shows no page. */
export function tabBounds(value: unknown): TabBounds | null {
  return formOf(boundsSchema, value, 'bounds are not a rectangle');
}

export function annotationTarget(value: unknown): AnnotationTarget {
  const target = formOf(targetSchema, value, 'target is not a page of the Browser panel');
  return target.kind === 'tab'
    ? target
    : { kind: 'agent', chatId: folderId(target.chatId, 'chatId') };
}

export function agentTabAction(value: unknown): AgentTabAction {
  return formOf(tabActionSchema, value, 'action is not an action of the agent tab');
}

/** One coordinate of a point that the user picked. */
export function pagePoint(value: unknown): number {
  const isOnPage = typeof value === 'number' && value >= 0 && value <= PAGE_EDGE;
  return isOnPage ? value : fail('point is outside the page');
}
