/** The picture of a page, with all that was drawn on it and picked out of it. */
import {
  type CSSProperties,
  type Dispatch,
  type PointerEvent,
  type RefObject,
  useEffect,
  useState,
} from 'react';
import type { AnnotationFrame } from '../../../../src/domain/browser/agent-tab.ts';
import { useT } from '../../../app/use-t.ts';
import type { AnnotationDrawing, DrawingStep } from './annotation-drawing.ts';
import { AnnotationLabel } from './annotation-label.tsx';
import type { Point } from './annotation-marks.ts';
import type { AnnotationStyle, AnnotationTool } from './annotation-toolbar.tsx';
import { MarkView } from './mark-view.tsx';
import { TextEntryField } from './text-entry.tsx';
import type { ElementPicker } from './use-element-picker.ts';

interface AnnotationSurfaceProps {
  readonly ref: RefObject<SVGSVGElement | null>;
  readonly frame: AnnotationFrame;
  readonly tool: AnnotationTool;
  readonly style: AnnotationStyle;
  /** The colour as it is now. */
  readonly colorNow: () => string;
  readonly drawing: AnnotationDrawing;
  readonly draw: Dispatch<DrawingStep>;
  readonly onKeepText: () => void;
  readonly picker: ElementPicker;
  readonly onPick: (point: Point) => void;
}

export function AnnotationSurface(props: AnnotationSurfaceProps) {
  const { ref, frame, tool, style, colorNow, drawing, draw, onKeepText, picker, onPick } = props;
  const { marks, drawn, entry } = drawing;
  const t = useT();
  const unit = useFrameUnit(ref, frame.width);

  const press = (event: PointerEvent<SVGSVGElement>) => {
    if (event.button !== 0) return;
    const point = pointOn(event, frame);
    if (tool === 'pick') {
      onPick(point);
    } else if (tool === 'text') {
      // Otherwise the press would take the focus from the new field.
      event.preventDefault();
      onKeepText();
      draw({ type: 'begin text', at: point });
    } else {
      event.currentTarget.setPointerCapture(event.pointerId);
      const look = { color: colorNow(), width: style.width };
      const [x, y] = point;
      const mark =
        tool === 'pen'
          ? ({ kind: 'pen', points: [point], ...look } as const)
          : ({ kind: 'rect', x, y, w: 0, h: 0, ...look } as const);
      draw({ type: 'begin', mark });
    }
  };
  const move = (event: PointerEvent<SVGSVGElement>) => {
    const point = pointOn(event, frame);
    if (tool === 'pick') picker.follow(point);
    else draw({ type: 'move', to: point });
  };
  const finish = () => draw({ type: 'finish' });
  const ratio: CSSProperties = { '--frame-ratio': frame.width / frame.height };
  return (
    <div className="annotation-frame" style={ratio}>
      <img src={frame.image} alt={t('browser.annotate.title')} draggable={false} />
      <svg
        ref={ref}
        role="img"
        aria-label={t('browser.annotate.surface')}
        className={`annotation-surface is-${tool}`}
        viewBox={`0 0 ${frame.width} ${frame.height}`}
        preserveAspectRatio="none"
        onPointerDown={press}
        onPointerMove={move}
        onPointerLeave={() => picker.follow(null)}
        onPointerUp={finish}
        onLostPointerCapture={finish}
      >
        {picker.picked.map(({ selector, rect, name }) => (
          <AnnotationLabel key={selector} kind="picked" {...{ rect, name, unit }} />
        ))}
        {picker.hover && <AnnotationLabel kind="hover" unit={unit} {...picker.hover} />}
        {[...marks, ...(drawn ? [drawn] : [])].map((mark, index) => (
          <MarkView key={index} mark={mark} />
        ))}
      </svg>
      {entry && (
        <TextEntryField
          key={`${entry.x}:${entry.y}`}
          color={style.color}
          onKeep={onKeepText}
          {...{ entry, frame, unit, draw }}
        />
      )}
    </div>
  );
}

function pointOn(event: PointerEvent<SVGSVGElement>, frame: AnnotationFrame): Point {
  const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
  return [
    ((event.clientX - left) / width) * frame.width,
    ((event.clientY - top) / height) * frame.height,
  ];
}

/** How much of the picture a pixel of the screen covers. */
function useFrameUnit(surface: RefObject<SVGSVGElement | null>, frameWidth: number): number {
  const [unit, setUnit] = useState(1);
  useEffect(() => {
    const element = surface.current;
    if (!element) return;
    const sizes = new ResizeObserver(() => {
      const { width } = element.getBoundingClientRect();
      if (width > 0) setUnit(frameWidth / width);
    });
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [surface, frameWidth]);
  return unit;
}
