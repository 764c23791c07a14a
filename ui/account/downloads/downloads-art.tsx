/** A window of the application, in a few strokes. */
export function DownloadsArt() {
  return (
    <svg
      className="downloads-art"
      width={280}
      height={204}
      viewBox="0 0 280 204"
      aria-hidden="true"
    >
      <rect className="art-window" x={8} y={8} width={248} height={176} rx={14} />
      <path className="art-side" d="M22 8h50v176H22A14 14 0 0 1 8 170V22A14 14 0 0 1 22 8Z" />
      <g className="art-line">
        <rect x={20} y={28} width={38} height={6} rx={3} />
        <rect x={20} y={46} width={30} height={6} rx={3} />
        <rect x={20} y={64} width={34} height={6} rx={3} />
      </g>
      <rect className="art-asked" x={150} y={30} width={90} height={26} rx={10} />
      <rect className="art-answer" x={88} y={72} width={118} height={48} rx={10} />
      <g className="art-line">
        <rect x={100} y={84} width={92} height={6} rx={3} />
        <rect x={100} y={100} width={64} height={6} rx={3} />
      </g>
      <rect className="art-field" x={88} y={146} width={152} height={24} rx={10} />
      <path className="art-pointer" d="m206 122 34 14-14 5-6 14Z" />
      <path
        className="art-sparkle"
        d="M254 22c1.5 9 5 12.5 14 14-9 1.5-12.5 5-14 14-1.5-9-5-12.5-14-14 9-1.5 12.5-5 14-14Z"
      />
    </svg>
  );
}
