/** The user marks up the picture of a page, points out its elements, and gives both to the agent. */
import { useReducer, useRef, useState } from 'react';
import type { AnnotationFrame } from '../../../../src/domain/browser/agent-tab.ts';
import { useApp } from '../../../app/app-context.tsx';
import { useT } from '../../../app/use-t.ts';
import { useWindowKeys } from '../../../app/use-window-keys.ts';
import { isEditableTarget } from '../../../kit/editable-target.ts';
import { afterStep, marksWithText, NOTHING_DRAWN } from './annotation-drawing.ts';
import { ANNOTATION_COLORS, ANNOTATION_WIDTHS, renderAnnotatedImage } from './annotation-marks.ts';
import { AnnotationSurface } from './annotation-surface.tsx';
import {
  type AnnotationStyle,
  type AnnotationTool,
  AnnotationToolbar,
} from './annotation-toolbar.tsx';
import type { AnnotatorPage } from './annotator-page.ts';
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
  const [tool, setTool] = useState<AnnotationTool>('pick');
  const [style, setStyle] = useState<AnnotationStyle>({
    color: ANNOTATION_COLORS[0],
    width: ANNOTATION_WIDTHS[0],
  });
  const [drawing, draw] = useReducer(afterStep, NOTHING_DRAWN);
  const picker = useElementPicker(page, active && canPick && !pickBusy && tool === 'pick');
  const { busy, once } = useOneAtATime();

  useWindowKeys(event => {
    const { key, code, ctrlKey, metaKey, shiftKey } = event;
    if (isEditableTarget(event.target) || event.defaultPrevented) return;
    if (key === 'Escape') onClose();
    else if ((ctrlKey || metaKey) && !shiftKey && code === 'KeyZ') draw({ type: 'undo' });
    else return;
    event.preventDefault();
  }, active);

  const colorNow = () =>
    surface.current ? getComputedStyle(surface.current).getPropertyValue(style.color).trim() : '';
  const keepText = () => draw({ type: 'keep text', color: colorNow() });
  const add = async () => {
    const marks = marksWithText(drawing, colorNow());
    draw({ type: 'settle', marks });
    try {
      if (!(await annotations.addAnnotation(await renderAnnotatedImage(frame, marks)))) return;
      draw({ type: 'take away', marks });
      toasts.toastKey('browser.annotate.added');
    } catch {
      toasts.toastKey('browser.annotate.failed', 'error');
    }
  };
  const hasMarks = drawing.marks.length > 0 || Boolean(drawing.entry?.value.trim());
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
        onAdd={hasMarks ? () => void once(add) : undefined}
        busy={busy}
        onClose={onClose}
      />
      {!canPick && <p className="annotation-note">{t('browser.annotate.pageChanged')}</p>}
      <div className="annotation-stage">
        <AnnotationSurface
          ref={surface}
          onKeepText={keepText}
          onPick={point => void once(() => picker.pick(point))}
          {...{ frame, tool, style, colorNow, drawing, draw, picker }}
        />
      </div>
    </section>
  );
}

/** What is asked for while something is under way is left undone. */
function useOneAtATime() {
  const [busy, setBusy] = useState(false);
  const isBusy = useRef(false);
  const once = async (act: () => Promise<void>) => {
    if (isBusy.current) return;
    isBusy.current = true;
    setBusy(true);
    try {
      await act();
    } finally {
      isBusy.current = false;
      setBusy(false);
    }
  };
  return { busy, once };
}
