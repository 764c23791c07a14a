import type { AnnotationMark } from './annotation-marks.ts';

/** A mark on the screen, as it will be in the picture. */
export function MarkView({ mark }: { readonly mark: AnnotationMark }) {
  const { color } = mark;
  switch (mark.kind) {
    case 'pen':
      return (
        <polyline
          points={mark.points.map(point => point.join()).join(' ')}
          stroke={color}
          strokeWidth={mark.width}
        />
      );
    case 'rect':
      return (
        <rect
          x={Math.min(mark.x, mark.x + mark.w)}
          y={Math.min(mark.y, mark.y + mark.h)}
          width={Math.abs(mark.w)}
          height={Math.abs(mark.h)}
          stroke={color}
          strokeWidth={mark.width}
        />
      );
    case 'text':
      return (
        <text
          className="annotation-text"
          x={mark.x}
          y={mark.y + mark.size}
          fontSize={mark.size}
          fill={color}
        >
          {mark.text}
        </text>
      );
  }
}
