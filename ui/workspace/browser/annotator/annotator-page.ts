import type { AppPorts } from '../../../../src/application/ports/app-ports.ts';
import type { AnnotationTarget } from '../../../../src/domain/browser/agent-tab.ts';
import type { ElementBox, PageElement } from '../../../../src/domain/browser/page-elements.ts';

/** How an annotator reads the page that its picture shows, at a point of the picture. */
export interface AnnotatorPage {
  element(x: number, y: number): Promise<PageElement | null>;
  /** Cheap enough to follow the pointer. */
  box(x: number, y: number): Promise<ElementBox | null>;
}

export function annotationPageOf(
  { agentTabs }: Pick<AppPorts, 'agentTabs'>,
  target: AnnotationTarget,
): AnnotatorPage {
  return {
    element: (x, y) => agentTabs.inspectElement(target, x, y),
    box: (x, y) => agentTabs.elementBox(target, x, y),
  };
}
