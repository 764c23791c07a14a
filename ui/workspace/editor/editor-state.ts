import { closeBrackets, closeBracketsKeymap } from '@codemirror/autocomplete';
import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands';
import {
  bracketMatching,
  foldGutter,
  foldKeymap,
  indentOnInput,
  indentUnit,
} from '@codemirror/language';
import { gotoLine, highlightSelectionMatches, searchKeymap } from '@codemirror/search';
import { EditorState, type Extension } from '@codemirror/state';
import {
  drawSelection,
  dropCursor,
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  highlightSpecialChars,
  keymap,
  lineNumbers,
  rectangularSelection,
} from '@codemirror/view';
import { editorColours, editorTheme } from './editor-theme.ts';
import { findPanelSlot, type ShownFindPanel } from './find-panel-slot.ts';
import { indentOf } from './indent-of.ts';
import { languageSlot } from './load-language.ts';

interface EditorEvents {
  readonly label: string;
  readonly readOnly: boolean;
  readonly onChange: (text: string) => void;
  readonly onSave: () => void;
  readonly onFindPanel: (panel: ShownFindPanel | null) => void;
}

export function editorState(text: string, events: EditorEvents): EditorState {
  return EditorState.create({
    doc: text,
    extensions: [
      LINE_FEEDS,
      EditorState.readOnly.of(events.readOnly),
      editingAids(text),
      findPanelSlot(events.onFindPanel),
      editorColours,
      languageSlot,
      keymap.of([{ key: 'Mod-s', run: save(events), preventDefault: true }]),
      keymap.of([
        ...closeBracketsKeymap,
        ...defaultKeymap,
        ...SEARCH_KEYS,
        ...historyKeymap,
        ...foldKeymap,
        indentWithTab,
      ]),
      editorTheme,
      EditorView.contentAttributes.of({
        'aria-label': events.label,
        spellcheck: 'false',
        autocorrect: 'off',
        autocapitalize: 'off',
      }),
      EditorView.updateListener.of(update => {
        if (update.docChanged) events.onChange(update.state.doc.toString());
      }),
    ],
  });
}

/** Its question for a line is asked in English only, and in a look of its own. */
const SEARCH_KEYS = searchKeymap.filter(({ run }) => run !== gotoLine);

/** A lone carriage return is a character of its line: read as a line break, it would be saved as one. */
const LINE_FEEDS: Extension = [
  EditorState.lineSeparator.of('\n'),
  EditorView.clipboardInputFilter.of(text => text.replace(/\r\n?/g, '\n')),
];

function editingAids(text: string): Extension {
  return [
    lineNumbers(),
    foldGutter({ markerDOM: foldMarker }),
    highlightActiveLineGutter(),
    highlightActiveLine(),
    highlightSpecialChars(),
    highlightSelectionMatches(),
    history(),
    drawSelection(),
    dropCursor(),
    rectangularSelection(),
    bracketMatching(),
    closeBrackets(),
    indentOnInput(),
    indentUnit.of(indentOf(text)),
    EditorState.allowMultipleSelections.of(true),
  ];
}

function save({ onSave }: EditorEvents): () => boolean {
  return () => {
    onSave();
    return true;
  };
}

function foldMarker(open: boolean): HTMLElement {
  const marker = document.createElement('span');
  marker.className = open ? 'fold-marker' : 'fold-marker is-folded';
  return marker;
}
