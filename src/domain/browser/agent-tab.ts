/** The page that a task's agent browses with, as a window shows it, and what the user does with it. */
import type { WebTabAction, WebTabState } from '../../shared/web-tabs.ts';

export interface AgentTabState extends WebTabState {
  readonly chatId: string;
}

export type AgentTabEvent =
  | { readonly type: 'updated'; readonly tab: AgentTabState }
  | { readonly type: 'closed'; readonly chatId: string };

export type AgentTabAction = WebTabAction;

/** A page that the agent opened for a chat, or one of the user's own, by its number. */
export type AnnotationTarget =
  | { readonly kind: 'agent'; readonly chatId: string }
  | { readonly kind: 'tab'; readonly contentsId: number };

/** A page that stands still while the user points at it. */
export interface AnnotationFrame {
  /** A PNG file as a data address. */
  readonly image: string;
  /** The size of the page's view in CSS pixels. */
  readonly width: number;
  readonly height: number;
}
