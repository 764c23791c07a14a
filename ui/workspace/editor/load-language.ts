import { LanguageDescription } from '@codemirror/language';
import { languages } from '@codemirror/language-data';
import { Compartment, type Extension } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';

const language = new Compartment();

/** Where a file's language comes to stand once it is loaded. */
export const languageSlot: Extension = language.of([]);

/** Colours the text as soon as its language is there; gives the function that calls that off. */
export function loadLanguage(view: EditorView, fileName: string): () => void {
  let wanted = true;
  LanguageDescription.matchFilename(languages, fileName)
    ?.load()
    .then(
      support => wanted && view.dispatch({ effects: language.reconfigure(support) }),
      error => console.warn('a file stays without colours:', error),
    );
  return () => {
    wanted = false;
  };
}
