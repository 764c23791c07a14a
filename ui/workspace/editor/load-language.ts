import { LanguageDescription, type LanguageSupport } from '@codemirror/language';
import { languages } from '@codemirror/language-data';
import { Compartment, type Extension } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';

/** Reading the language of a longer text takes so long that the text itself is shown first. */
const SHORT_TEXT = 100_000;
const LANGUAGE_WAIT_MS = 500;

const language = new Compartment();

/** Where a file's language comes to stand once it is loaded. */
export const languageSlot: Extension = language.of([]);

/** Colours the text as soon as its language is there; gives the function that calls that off. */
export function loadLanguage(view: EditorView, fileName: string): () => void {
  let wanted = true;
  const use = (support: LanguageSupport) => {
    if (wanted) view.dispatch({ effects: language.reconfigure(support) });
  };
  LanguageDescription.matchFilename(languages, fileName)
    ?.load()
    .then(
      support => {
        if (view.state.doc.length <= SHORT_TEXT) use(support);
        else requestIdleCallback(() => use(support), { timeout: LANGUAGE_WAIT_MS });
      },
      error => console.warn('a file stays without colours:', error),
    );
  return () => {
    wanted = false;
  };
}
