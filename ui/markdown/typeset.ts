/** The typesetter of formulas. It is large: only `formula.tsx` loads it, when there is one. */
import katex from 'katex';
// Fonts are known to a page as a whole; the rest of the styles is needed beside the formulas.
import 'katex/dist/katex.css';
import styles from 'katex/dist/katex.css?inline';

/** A longer one would hold up the window. */
const LENGTH_MAX = 10_000;
const SIZE_MAX_EM = 20;

const sheet = new CSSStyleSheet();
sheet.replaceSync(`${styles}\n.katex-display { margin: 0; }`);

/** Draws the formula that is the element's text in place of it. */
export function typeset(element: HTMLElement, displayMode: boolean): void {
  const source = element.textContent ?? '';
  const root = element.shadowRoot ?? element.attachShadow({ mode: 'open' });
  root.adoptedStyleSheets = [sheet];
  const drawing = document.createElement('span');
  try {
    if (source.length > LENGTH_MAX) throw new Error('too long');
    katex.render(source, drawing, { displayMode, strict: 'ignore', maxSize: SIZE_MAX_EM });
    root.replaceChildren(drawing);
  } catch {
    root.replaceChildren(document.createElement('slot'));
  }
}
