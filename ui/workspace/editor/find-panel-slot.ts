/** Keeps a place for the application's own find panel, where the editor would draw one. */
import { search } from '@codemirror/search';
import type { EditorState, Extension } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';

export interface ShownFindPanel {
  readonly element: HTMLElement;
  readonly view: EditorView;
  /** The newest one: the panel is drawn anew after each edit and each move of the cursor. */
  readonly state: EditorState;
}

export function findPanelSlot(onChange: (panel: ShownFindPanel | null) => void): Extension {
  return search({
    // Otherwise a searched "\n" would mean a line break.
    literal: true,
    top: true,
    createPanel(view) {
      const element = document.createElement('div');
      element.className = 'find-panel';
      return {
        dom: element,
        top: true,
        mount: () => onChange({ element, view, state: view.state }),
        update: ({ state }) => onChange({ element, view, state }),
        destroy: () => onChange(null),
      };
    },
  });
}
