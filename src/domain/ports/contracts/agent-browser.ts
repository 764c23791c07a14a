import type { TabBounds } from '../../../shared/web-tabs.ts';
import type {
  AgentTabAction,
  AgentTabState,
  AnnotationFrame,
  AnnotationTarget,
} from '../../browser/agent-tab.ts';
import type { ElementBox, PageElement } from '../../browser/page-elements.ts';

export interface AgentBrowserContract {
  /** Null while the chat's agent has no page. */
  state(chatId: string): AgentTabState | null;
  /** Shows the chat's page at a place of the calling window and parks the others; nulls park all. */
  attach(chatId: string | null, bounds: TabBounds | null): void;
  /** What the page shows, as a PNG data address. */
  frame(chatId: string): string | null;
  annotationFrame(target: AnnotationTarget): AnnotationFrame | null;
  /** At a point of the page in CSS pixels; null where nothing can be picked. */
  inspectElement(target: AnnotationTarget, x: number, y: number): PageElement | null;
  /** The same in little: cheap enough to follow the pointer. */
  elementBox(target: AnnotationTarget, x: number, y: number): ElementBox | null;
  /** Doesn't wait for what it loads. */
  go(chatId: string, action: AgentTabAction): void;
}
