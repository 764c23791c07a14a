/** The user marks up the picture of a page, points out its elements, and gives both to the agent. */
import {
  type CSSProperties,
  type PointerEvent,
  useEffect,
  useReducer,
  useRef,
  useState,
} from 'react';
import type { AnnotationFrame } from '../../../../src/domain/browser/agent-tab.ts';
import { useApp } from '../../../app/app-context.tsx';
import { useT } from '../../../app/use-t.ts';
import { useWindowKeys } from '../../../app/use-window-keys.ts';
import { isEditableTarget } from '../../../kit/editable-target.ts';
import { afterStep, marksWithText, NOTHING_DRAWN } from './annotation-drawing.ts';
import { AnnotationLabel } from './annotation-label.tsx';
import {
  ANNOTATION_COLORS,
  ANNOTATION_TEXT_SIZE,
  ANNOTATION_WIDTHS,
  type Point,
  renderAnnotatedImage,
} from './annotation-marks.ts';
import {
  type AnnotationStyle,
  type AnnotationTool,
  AnnotationToolbar,
} from './annotation-toolbar.tsx';
import type { AnnotatorPage } from './annotator-page.ts';
import { MarkView } from './mark-view.tsx';
import { useElementPicker } from './use-element-picker.ts';
import './page-annotator.css';

interface PageAnnotatorProps {
  readonly page: AnnotatorPage;
  readonly frame: AnnotationFrame;
  readonly onClose: () => void;
  /** It is shown, and takes keys. */
  readonly active?: boolean;
  /** The page still shows what the picture shows. */
  readonly canPick?: boolean;
  /** The page can't be read right now. */
  readonly pickBusy?: boolean;
}

export function PageAnnotator(props: PageAnnotatorProps) {
  const { page, frame, onClose, active = true, canPick = true, pickBusy = false } = props;
  const t = useT();
  const { annotations, toasts } = useApp();
  const surface = useRef<SVGSVGElement>(null);
  const unit = useFrameUnit(surface, frame.width);
  const [tool, setTool] = useState<AnnotationTool>('pick');
  const [style, setStyle] = useState<AnnotationStyle>({
    color: ANNOTATION_COLORS[0],
    width: ANNOTATION_WIDTHS[0],
  });
  const [drawing, draw] = useReducer(afterStep, NOTHING_DRAWN);
  const [busy, setBusy] = useState(false);
  const isBusy = useRef(false);
  const mayPick = active && canPick && !pickBusy;
  const picker = useElementPicker(page, mayPick && tool === 'pick');
  const { marks, drawn, entry } = drawing;

  useWindowKeys(event => {
    if (isEditableTarget(event.target) || event.defaultPrevented) return;
    if (event.key === 'Escape') onClose();
    else if ((event.ctrlKey || event.metaKey) && !event.shiftKey && event.code === 'KeyZ') {
      draw({ type: 'undo' });
    } else return;
    event.preventDefault();
  }, active);

  /** One thing at a time: what is asked for meanwhile is left undone. */
  const once = async (act: () => Promise<void>) => {
    if (isBusy.current) return;
    isBusy.current = true;
    setBusy(true);
    await act().catch(error => toasts.report(error));
    isBusy.current = false;
    setBusy(false);
  };
  const colorNow = () =>
    surface.current ? getComputedStyle(surface.current).getPropertyValue(style.color).trim() : '';
  const keepText = () => draw({ type: 'keep text', color: colorNow() });

  const press = (event: PointerEvent<SVGSVGElement>) => {
    if (event.button !== 0) return;
    const point = pointOn(event, frame);
    if (tool === 'pick') {
      if (mayPick) void once(() => picker.pick(point));
      return;
    }
    if (tool === 'text') {
      // Otherwise the press would take the focus from the new field.
      event.preventDefault();
      keepText();
      draw({ type: 'begin text', at: point });
      return;
    }
    event.currentTarget.setPointerCapture(event.pointerId);
    const [x, y] = point;
    const look = { color: colorNow(), width: style.width };
    draw({
      type: 'begin',
      mark:
        tool === 'pen'
          ? { kind: 'pen', points: [point], ...look }
          : { kind: 'rect', x, y, w: 0, h: 0, ...look },
    });
  };
  const move = (event: PointerEvent<SVGSVGElement>) => {
    const point = pointOn(event, frame);
    if (tool !== 'pick') draw({ type: 'move', to: point });
    else if (mayPick) picker.follow(point);
  };
  const add = () =>
    once(async () => {
      const added = marksWithText(drawing, colorNow());
      draw({ type: 'settle', marks: added });
      try {
        const picture = await renderAnnotatedImage(frame, added);
        if (!(await annotations.addAnnotation(picture))) return;
        draw({ type: 'take away', marks: added });
        toasts.toastKey('browser.annotate.added');
      } catch {
        toasts.toastKey('browser.annotate.failed', 'error');
      }
    });

  const ratio: CSSProperties = { '--frame-ratio': frame.width / frame.height };
  const hasMarks = marks.length > 0 || (entry !== null && entry.value.trim() !== '');
  return (
    <section className="page-annotator" aria-label={t('browser.annotate.title')} hidden={!active}>
      <AnnotationToolbar
        tool={tool}
        onTool={next => {
          keepText();
          setTool(next);
        }}
        canPick={canPick && !pickBusy}
        style={style}
        onStyle={setStyle}
        onAdd={hasMarks ? () => void add() : undefined}
        busy={busy}
        onClose={onClose}
      />
      {!canPick && <p className="annotation-note">{t('browser.annotate.pageChanged')}</p>}
      <div className="annotation-stage">
        <div className="annotation-frame" style={ratio}>
          <img src={frame.image} alt={t('browser.annotate.title')} draggable={false} />
          <svg
            ref={surface}
            role="img"
            aria-label={t('browser.annotate.surface')}
            className={`annotation-surface is-${tool}`}
            viewBox={`0 0 ${frame.width} ${frame.height}`}
            preserveAspectRatio="none"
            onPointerDown={press}
            onPointerMove={move}
            onPointerLeave={() => picker.follow(null)}
            onPointerUp={() => draw({ type: 'finish' })}
            onLostPointerCapture={() => draw({ type: 'finish' })}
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
            <input
              // biome-ignore lint/a11y/noAutofocus: the user has just pointed at where to write
              autoFocus
              key={`${entry.x}:${entry.y}`}
              className="annotation-entry"
              style={{
                left: `${(entry.x / frame.width) * 100}%`,
                top: `${(entry.y / frame.height) * 100}%`,
                color: `var(${style.color})`,
                fontSize: ANNOTATION_TEXT_SIZE / unit,
              }}
              value={entry.value}
              placeholder={t('browser.annotate.textPlaceholder')}
              aria-label={t('browser.annotate.text')}
              onChange={event => draw({ type: 'write', value: event.target.value })}
              onBlur={keepText}
              onKeyDown={event => {
                if (event.nativeEvent.isComposing) return;
                if (event.key === 'Enter') keepText();
                else if (event.key === 'Escape') draw({ type: 'drop text' });
                else return;
                event.preventDefault();
              }}
            />
          )}
        </div>
      </div>
    </section>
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
function useFrameUnit(surface: { readonly current: SVGSVGElement | null }, frameWidth: number) {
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
