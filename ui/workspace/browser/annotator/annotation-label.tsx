import type { ElementBox } from '../../../../src/domain/browser/page-elements.ts';
import { classNames } from '../../../kit/class-names.ts';

interface AnnotationLabelProps extends Pick<ElementBox, 'rect' | 'name'> {
  /** How much of the picture a pixel of the screen covers: the name keeps its size. */
  readonly unit: number;
  readonly kind: 'picked' | 'hover';
}

/** The outline of an element, with its name. */
export function AnnotationLabel({ rect, name, unit, kind }: AnnotationLabelProps) {
  const height = 18 * unit;
  const gap = 2 * unit;
  const x = Math.max(0, rect.x);
  const y = rect.y >= height + gap ? rect.y - height - gap : rect.y + gap;
  return (
    <g className={classNames('annotation-label', kind === 'hover' && 'is-hover')}>
      <rect
        className="annotation-outline"
        x={rect.x}
        y={rect.y}
        width={Math.max(1, rect.width)}
        height={Math.max(1, rect.height)}
      />
      <rect
        className="annotation-chip"
        x={x}
        y={y}
        width={(7 * name.length + 12) * unit}
        height={height}
        rx={4 * unit}
      />
      <text x={x + 6 * unit} y={y + 13 * unit} fontSize={12 * unit}>
        {name}
      </text>
    </g>
  );
}
