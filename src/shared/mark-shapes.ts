/** The product's mark in a box of 24 by 24, drawn by `node scripts/draw-icons.ts`: change `mark.svg`. */
export const MARK_SHAPES = {
  lines: 'M3 13l6.75-9.5 6.75 9.5M3 17.25c2.4 2.3 5.6 3.5 9 3.5s6.6-1.2 9-3.5',
  strokeWidth: 2.25,
  dot: { cx: 18.75, cy: 7.25, r: 2.3 },
} as const;
