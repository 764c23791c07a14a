import { useMemo } from 'react';
import { highlightLanguageFor } from '../../../src/application/files/file-texts.ts';
import { CodeLines, gutterStyle } from '../../code/code-lines.tsx';
import { highlightTogether } from '../../code/highlight.ts';
import { HighlightedChunkView } from '../../code/highlighted-chunk-view.tsx';
import { copySelectionAsSource } from '../../markdown/copy-selection.ts';
import { OUTPUT_PREVIEW_LINES, OutputFrame, useFold } from './output-frame.tsx';
import type { ReadOutput } from './read-output.ts';

/** Up to here a text is drawn and coloured in one go. */
const HIGHLIGHT_CHARS_MAX = 12_000;
const HIGHLIGHT_LINES_MAX = 160;

/** A file or a folder as the agent has read it. */
export function ReadOutputView({ read }: { readonly read: ReadOutput }) {
  const { path, kind, firstLine, lines, note } = read;
  const fold = useFold('read.all', lines.length, OUTPUT_PREVIEW_LINES);
  const collapsed = fold.hidden > 0;
  const text = useMemo(() => lines.join('\n'), [lines]);
  const shown = useMemo(
    () => (collapsed ? lines.slice(0, OUTPUT_PREVIEW_LINES) : lines),
    [lines, collapsed],
  );
  const language = kind === 'file' ? highlightLanguageFor(path) : null;
  const large =
    !collapsed && (text.length > HIGHLIGHT_CHARS_MAX || lines.length > HIGHLIGHT_LINES_MAX);
  return (
    <OutputFrame numbered fold={fold} note={note} copyText={text}>
      {large ? (
        <HighlightedChunkView text={text} firstLine={firstLine} language={language} />
      ) : (
        <div
          className="selectable"
          style={gutterStyle(firstLine + shown.length - 1)}
          onCopy={event => copySelectionAsSource(event, text)}
        >
          <CodeLines
            lines={shown}
            firstLine={firstLine}
            language={language}
            highlight={highlightTogether}
          />
        </div>
      )}
    </OutputFrame>
  );
}
