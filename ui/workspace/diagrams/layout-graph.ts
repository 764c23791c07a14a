/**
 * What travels between a diagram's renderer and the worker that places its elements. The renderer's own
 * data, functions and page elements stay behind, and are found again by the elements' ids.
 */

/** A node, an edge, a label or a point, with whatever the renderer has put on it. */
export type LayoutElement = Readonly<Record<string, unknown>>;

const LAYOUT_FIELDS = [
  ...['id', 'x', 'y', 'width', 'height', 'text', 'source', 'target', 'sourcePort', 'targetPort'],
  ...['sources', 'targets', 'container', 'incomingShape', 'outgoingShape', 'incomingSections'],
  ...['outgoingSections', 'layoutOptions', 'properties'],
];
const LAYOUT_LIST_FIELDS = [
  ...['children', 'edges', 'ports', 'labels', 'sections', 'bendPoints', 'junctionPoints'],
];
const LAYOUT_POINT_FIELDS = ['startPoint', 'endPoint', 'sourcePoint', 'targetPoint'];

export function layoutGraphCopy(element: LayoutElement): LayoutElement {
  const copy: Record<string, unknown> = {};
  for (const field of LAYOUT_FIELDS) {
    if (element[field] !== undefined) copy[field] = element[field];
  }
  for (const field of LAYOUT_LIST_FIELDS) {
    const list = elementsIn(element, field);
    if (list) copy[field] = list.map(layoutGraphCopy);
  }
  for (const field of LAYOUT_POINT_FIELDS) {
    const point = element[field];
    if (isElement(point)) copy[field] = layoutGraphCopy(point);
  }
  return copy;
}

/** A new graph: the given one, with the places that the worker found. */
export function mergeLayoutResult(given: LayoutElement, result: LayoutElement): LayoutElement {
  const merged: Record<string, unknown> = { ...given, ...result };
  for (const field of LAYOUT_LIST_FIELDS) {
    const [old, placed] = [elementsIn(given, field), elementsIn(result, field)];
    if (!old || !placed) continue;
    const byId = new Map(
      old.flatMap(element => (element.id === undefined ? [] : [[element.id, element] as const])),
    );
    merged[field] = placed.map((element, index) => {
      const counterpart = element.id === undefined ? old[index] : byId.get(element.id);
      return mergeLayoutResult(counterpart ?? {}, element);
    });
  }
  return merged;
}

function elementsIn(element: LayoutElement, field: string): readonly LayoutElement[] | undefined {
  const list = element[field];
  return Array.isArray(list) ? list : undefined;
}

function isElement(value: unknown): value is LayoutElement {
  return typeof value === 'object' && value !== null;
}
