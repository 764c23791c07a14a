import type { Rectangle, Screens } from '../shell.ts';

export interface Monitors {
  /** The area that holds all monitors. */
  readonly desktop: Rectangle;
  readonly all: readonly Rectangle[];
  readonly primary: Rectangle;
}

/** A strip that a panel claims: its depth from an edge of the desktop, and its part of that edge. */
export interface Strut {
  readonly edge: 'left' | 'right' | 'top' | 'bottom';
  readonly depth: number;
  readonly from: number;
  readonly to: number;
}

/**
 * A window manager tells one free rectangle for the whole desktop. With several monitors that says
 * too little about each of them, so there the strips of the panels count.
 */
export function screensOf(
  monitors: Monitors,
  freeDesktop: Rectangle | null,
  struts: readonly Strut[],
): Screens {
  const free = (monitor: Rectangle) =>
    monitors.all.length === 1 && freeDesktop !== null
      ? (intersection(monitor, freeDesktop) ?? monitor)
      : struts.reduce((area, strut) => withoutStrut(area, monitors.desktop, strut), monitor);
  return { workAreas: monitors.all.map(free), primary: free(monitors.primary) };
}

/** Twelve numbers: four depths, then where each of the four strips begins and ends. */
export function strutsOf(numbers: readonly number[]): readonly Strut[] {
  const edges = ['left', 'right', 'top', 'bottom'] as const;
  return edges
    .map((edge, index) => ({
      edge,
      depth: numbers[index] ?? 0,
      from: numbers[4 + index * 2] ?? 0,
      to: (numbers[5 + index * 2] ?? 0) + 1,
    }))
    .filter(strut => strut.depth > 0);
}

/** A strip that reaches past a whole monitor belongs to a panel on the next one. */
function withoutStrut(monitor: Rectangle, desktop: Rectangle, strut: Strut): Rectangle {
  const { x: left, y: top } = monitor;
  const right = left + monitor.width;
  const bottom = top + monitor.height;
  const upright = strut.edge === 'left' || strut.edge === 'right';
  const [begin, end] = upright ? [top, bottom] : [left, right];
  if (strut.from >= end || strut.to <= begin) return monitor;
  switch (strut.edge) {
    case 'left': {
      const edge = Math.max(left, strut.depth);
      return edge < right ? { ...monitor, x: edge, width: right - edge } : monitor;
    }
    case 'right': {
      const edge = Math.min(right, desktop.width - strut.depth);
      return edge > left ? { ...monitor, width: edge - left } : monitor;
    }
    case 'top': {
      const edge = Math.max(top, strut.depth);
      return edge < bottom ? { ...monitor, y: edge, height: bottom - edge } : monitor;
    }
    case 'bottom': {
      const edge = Math.min(bottom, desktop.height - strut.depth);
      return edge > top ? { ...monitor, height: edge - top } : monitor;
    }
  }
}

function intersection(a: Rectangle, b: Rectangle): Rectangle | null {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  const width = Math.min(a.x + a.width, b.x + b.width) - x;
  const height = Math.min(a.y + a.height, b.y + b.height) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}
