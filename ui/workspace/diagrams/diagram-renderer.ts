/** The diagram renderer. It is large: only `render-mermaid.ts` loads it, when it must. */
import elkLayouts from '@mermaid-js/layout-elk';
import mermaid from 'mermaid';

mermaid.registerLayoutLoaders(elkLayouts);

export const renderer = mermaid;
