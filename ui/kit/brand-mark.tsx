import { MARK_SHAPES } from '../../src/shared/mark-shapes.ts';

interface BrandMarkProps {
  readonly size?: number;
  /** An image that stands outside the page's styles brings its own colours. */
  readonly favicon?: boolean;
}

/** A peak over its lake, and the sun beside it. */
export function BrandMark({ size = 24, favicon = false }: BrandMarkProps) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke={favicon ? '#171716' : 'currentColor'}
      strokeWidth={MARK_SHAPES.strokeWidth}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      focusable="false"
    >
      <path d={MARK_SHAPES.lines} />
      <circle
        {...MARK_SHAPES.dot}
        stroke="none"
        fill={favicon ? '#5A4FCF' : 'var(--brand, currentColor)'}
      />
    </svg>
  );
}
