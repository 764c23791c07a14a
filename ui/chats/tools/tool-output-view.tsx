import { useMemo } from 'react';
import { SelectableText } from '../../markdown/selectable-text.tsx';
import { OUTPUT_PREVIEW_LINES, OutputFrame, useFold } from './output-frame.tsx';
import './tool-output-view.css';

interface ToolOutputViewProps {
  readonly text: string;
  readonly collapsible?: boolean;
  /** Stands before the text, and is not copied with it. */
  readonly prompt?: string | undefined;
  readonly failed?: boolean;
}

/** A command, or what it printed. */
export function ToolOutputView({
  text,
  collapsible = false,
  prompt,
  failed = false,
}: ToolOutputViewProps) {
  // The break that ends the last line doesn't begin another: there would be nothing to unfold.
  const lines = useMemo(() => text.replace(/\n$/, '').split('\n'), [text]);
  const fold = useFold('output.all', collapsible ? lines.length : 0, OUTPUT_PREVIEW_LINES);
  const shown = fold.hidden > 0 ? lines.slice(0, OUTPUT_PREVIEW_LINES).join('\n') : text;
  return (
    <OutputFrame fold={fold} copyText={text} failed={failed}>
      <div className="tool-output">
        {prompt && <span className="tool-output-prompt">{prompt}</span>}
        <SelectableText text={shown} />
      </div>
    </OutputFrame>
  );
}
