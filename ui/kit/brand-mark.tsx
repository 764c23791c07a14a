interface BrandMarkProps {
  readonly size?: number;
  /** An image that stands outside the page's styles brings its own colours. */
  readonly favicon?: boolean;
}

/** The mountain over its lake, and the sun above both. */
export function BrandMark({ size = 24, favicon = false }: BrandMarkProps) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke={favicon ? '#171716' : 'currentColor'}
      strokeWidth={2}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      focusable="false"
    >
      <path d="M2.5 15 9 5l4 6 2-2.5 6.5 6.5M6 19h12" />
      <circle
        cx="18.5"
        cy="4.5"
        r="2.2"
        stroke="none"
        fill={favicon ? '#5A4FCF' : 'var(--brand, currentColor)'}
      />
    </svg>
  );
}
