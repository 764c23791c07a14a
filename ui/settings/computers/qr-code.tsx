import { useMemo } from 'react';
import { encode } from 'uqr';

/** The white around the modules, without which cameras don't find them. */
const QUIET = 2;

interface QrCodeProps {
  readonly value: string;
  readonly label: string;
  readonly size?: number;
}

/** Black on white in every theme: many cameras read nothing else. */
export function QrCode({ value, label, size = 184 }: QrCodeProps) {
  const { side, path } = useMemo(() => drawn(value), [value]);
  return (
    <svg
      className="qr-code"
      role="img"
      aria-label={label}
      width={size}
      height={size}
      viewBox={`0 0 ${side} ${side}`}
      shapeRendering="crispEdges"
    >
      <rect width={side} height={side} fill="#fff" />
      <path d={path} fill="#000" />
    </svg>
  );
}

function drawn(value: string) {
  const { size, data } = encode(value, { ecc: 'M', boostEcc: false, border: 0 });
  const squares = data.flatMap((row, y) =>
    row.flatMap((dark, x) => (dark ? `M${x + QUIET} ${y + QUIET}h1v1h-1z` : [])),
  );
  return { side: size + 2 * QUIET, path: squares.join('') };
}
