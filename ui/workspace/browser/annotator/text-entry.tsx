import type { Dispatch } from 'react';
import type { AnnotationFrame } from '../../../../src/domain/browser/agent-tab.ts';
import { useT } from '../../../app/use-t.ts';
import type { DrawingStep, TextEntry } from './annotation-drawing.ts';
import { ANNOTATION_TEXT_SIZE } from './annotation-marks.ts';

interface TextEntryFieldProps {
  readonly entry: TextEntry;
  readonly frame: AnnotationFrame;
  /** How much of the picture a pixel of the screen covers. */
  readonly unit: number;
  /** The name of the theme's variable. */
  readonly color: string;
  readonly draw: Dispatch<DrawingStep>;
  readonly onKeep: () => void;
}

/** Writes on the picture, where the user has pointed. */
export function TextEntryField({ entry, frame, unit, color, draw, onKeep }: TextEntryFieldProps) {
  const t = useT();
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: the user has just pointed at where to write
      autoFocus
      className="annotation-entry"
      style={{
        left: `${(entry.x / frame.width) * 100}%`,
        top: `${(entry.y / frame.height) * 100}%`,
        color: `var(${color})`,
        fontSize: ANNOTATION_TEXT_SIZE / unit,
      }}
      value={entry.value}
      placeholder={t('browser.annotate.textPlaceholder')}
      aria-label={t('browser.annotate.text')}
      onChange={event => draw({ type: 'write', value: event.target.value })}
      onBlur={onKeep}
      onKeyDown={event => {
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Enter') onKeep();
        else if (event.key === 'Escape') draw({ type: 'drop text' });
        else return;
        event.preventDefault();
      }}
    />
  );
}
