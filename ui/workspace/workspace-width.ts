/** How wide the panel may be: the task beside it keeps the room that the style sheet gives it. */
export function clampWorkspaceWidth(panel: HTMLElement, wanted: number): number {
  const main = panel.parentElement;
  const sidebar = main?.querySelector(':scope > .sidebar');
  const center = main?.querySelector(':scope > .center');
  const taken = (sidebar?.clientWidth ?? 0) + (center ? pixels(center, '--center-min-width') : 0);
  const room = Math.max(0, (main?.clientWidth ?? innerWidth) - taken);
  const least = Math.min(pixels(panel, '--workspace-drag-min-width'), room);
  return Math.round(Math.max(least, Math.min(wanted, room)));
}

function pixels(element: Element, property: string): number {
  return Number.parseFloat(getComputedStyle(element).getPropertyValue(property)) || 0;
}
