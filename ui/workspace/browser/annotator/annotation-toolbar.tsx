import type { TextKey } from '../../../../src/application/texts/translator.ts';
import { useCapabilities } from '../../../app/app-context.tsx';
import { useT } from '../../../app/use-t.ts';
import { Button } from '../../../kit/button.tsx';
import { IconButton } from '../../../kit/icon-button.tsx';
import type { IconName } from '../../../kit/icon-paths.ts';
import { annotateShortcutText } from './annotate-shortcut.ts';
import { ANNOTATION_COLORS, ANNOTATION_WIDTHS } from './annotation-marks.ts';

export type AnnotationTool = 'pick' | 'pen' | 'rect' | 'text';

export interface AnnotationStyle {
  readonly color: (typeof ANNOTATION_COLORS)[number];
  readonly width: (typeof ANNOTATION_WIDTHS)[number];
}

const TOOLS: readonly (readonly [AnnotationTool, IconName, TextKey])[] = [
  ['pick', 'pointer', 'browser.annotate.pick'],
  ['pen', 'pencil', 'browser.annotate.pen'],
  ['rect', 'square', 'browser.annotate.rect'],
  ['text', 'type', 'browser.annotate.text'],
];

interface AnnotationToolbarProps {
  readonly tool: AnnotationTool;
  readonly onTool: (tool: AnnotationTool) => void;
  readonly canPick: boolean;
  readonly style: AnnotationStyle;
  readonly onStyle: (style: AnnotationStyle) => void;
  /** Undefined while there is nothing to be added. */
  readonly onAdd: (() => void) | undefined;
  readonly busy: boolean;
  readonly onClose: () => void;
}

export function AnnotationToolbar(props: AnnotationToolbarProps) {
  const { tool, onTool, canPick, style, onStyle, onAdd, busy, onClose } = props;
  const t = useT();
  const { clientPlatform } = useCapabilities();
  const labelOf = (key: TextKey) =>
    key === 'browser.annotate.pick'
      ? `${t(key)} (${annotateShortcutText(clientPlatform)}). ${t('browser.annotate.pickHint')}`
      : t(key);
  return (
    <div
      role="toolbar"
      aria-label={t('browser.annotate.title')}
      className="browser-row annotation-toolbar"
    >
      {TOOLS.map(([name, icon, key]) => (
        <IconButton
          key={name}
          icon={icon}
          size="sm"
          label={labelOf(key)}
          active={tool === name}
          disabled={name === 'pick' && !canPick}
          onClick={() => onTool(name)}
        />
      ))}
      {tool !== 'pick' && (
        <>
          <span className="annotation-toolbar-line" />
          <IconButton
            icon="circle"
            size="sm"
            label={t('browser.annotate.color')}
            onClick={() => onStyle({ ...style, color: after(ANNOTATION_COLORS, style.color) })}
          >
            <span className="annotation-color" style={{ background: `var(${style.color})` }} />
          </IconButton>
          <IconButton
            icon="minus"
            size="sm"
            label={t('browser.annotate.width')}
            onClick={() => onStyle({ ...style, width: after(ANNOTATION_WIDTHS, style.width) })}
          >
            <span className="annotation-width" style={{ height: style.width / 2 + 1 }} />
          </IconButton>
        </>
      )}
      <span className="annotation-toolbar-end">
        {onAdd && (
          <Button
            size="sm"
            variant="primary"
            busy={busy}
            // The text that is being written keeps the focus.
            onPointerDown={event => event.preventDefault()}
            onMouseDown={event => event.preventDefault()}
            onClick={onAdd}
          >
            {t('browser.annotate.add')}
          </Button>
        )}
        <IconButton icon="x" size="sm" label={t('browser.annotate.close')} onClick={onClose} />
      </span>
    </div>
  );
}

function after<Value>(values: readonly Value[], value: NoInfer<Value>): Value {
  return values[(values.indexOf(value) + 1) % values.length] ?? value;
}
