/** Edits one text file. It is large: give it as `lazy(() => import(…))`. */
import { openSearchPanel } from '@codemirror/search';
import { Transaction } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { EditorFindPanel } from './editor-find-panel.tsx';
import { editorState } from './editor-state.ts';
import type { ShownFindPanel } from './find-panel-slot.ts';
import { loadLanguage } from './load-language.ts';
import './code-editor.css';

/** Each new `nonce` selects and shows the line, counted from 1. */
export interface RevealedLine {
  readonly line: number;
  readonly nonce: number;
}

interface CodeEditorProps {
  /** With line feeds only. */
  readonly value: string;
  /** Tells the language. */
  readonly fileName: string;
  readonly label: string;
  readonly readOnly?: boolean;
  readonly onChange: (text: string) => void;
  readonly onSave: () => void;
  /** Each new number other than 0 opens the find panel. */
  readonly searchRequest?: number;
  readonly reveal?: RevealedLine | undefined;
}

export function CodeEditor(props: CodeEditorProps) {
  const { value, fileName, label, readOnly = false, searchRequest = 0, reveal } = props;
  const place = useRef<HTMLDivElement>(null);
  const editor = useRef<EditorView>(null);
  /** Comparing with it spares writing out the whole document at every key. */
  const known = useRef(value);
  const [panel, setPanel] = useState<ShownFindPanel | null>(null);

  const change = useEffectEvent((text: string) => {
    known.current = text;
    props.onChange(text);
  });
  const save = useEffectEvent(() => props.onSave());
  const firstText = useEffectEvent(() => value);

  useEffect(() => {
    if (!place.current) return;
    known.current = firstText();
    const view = new EditorView({
      parent: place.current,
      state: editorState(known.current, {
        label,
        readOnly,
        onChange: text => change(text),
        onSave: () => save(),
        onFindPanel: setPanel,
      }),
    });
    editor.current = view;
    const forgetLanguage = loadLanguage(view, fileName);
    return () => {
      forgetLanguage();
      view.destroy();
      editor.current = null;
      setPanel(null);
    };
  }, [fileName, label, readOnly]);

  useEffect(() => {
    if (editor.current && value !== known.current) {
      replaceText(editor.current, known.current, value);
    }
  }, [value]);

  useEffect(() => {
    if (editor.current && searchRequest !== 0) openSearchPanel(editor.current);
  }, [searchRequest]);

  const showLine = useEffectEvent(() => {
    if (editor.current && reveal) revealLine(editor.current, reveal.line);
  });
  const nonce = reveal?.nonce;
  useEffect(() => {
    if (nonce !== undefined) showLine();
  }, [nonce]);

  return (
    <div ref={place} className="code-editor">
      {panel && createPortal(<EditorFindPanel {...panel} />, panel.element)}
    </div>
  );
}

/**
 * The file has another text: that is nothing to be undone by the user. Only what differs is replaced, so
 * that the lines on the screen stay where they are being read.
 */
function replaceText(view: EditorView, old: string, text: string): void {
  const shorter = Math.min(old.length, text.length);
  let from = 0;
  while (from < shorter && old[from] === text[from]) from += 1;
  let same = 0;
  while (same < shorter - from && old.at(-1 - same) === text.at(-1 - same)) same += 1;
  view.dispatch({
    changes: { from, to: old.length - same, insert: text.slice(from, text.length - same) },
    selection: { anchor: Math.min(view.state.selection.main.head, text.length) },
    annotations: Transaction.addToHistory.of(false),
  });
}

function revealLine(view: EditorView, number: number): void {
  const { doc } = view.state;
  const { from, to } = doc.line(Math.min(Math.max(number, 1), doc.lines));
  view.dispatch({
    selection: { anchor: from, head: to },
    effects: EditorView.scrollIntoView(from, { y: 'center' }),
  });
  view.focus();
}
