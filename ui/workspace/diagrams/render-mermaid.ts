/** Draws the diagrams of agents and files as images: nothing in them can run or load anything. */
import type { Mermaid } from 'mermaid';
import { sizeSvgFromViewBox, svgAddress } from './svg-address.ts';

const FALLBACK_FONT = 'system-ui, sans-serif';

let loading: Promise<Mermaid> | undefined;
let renders = 0;

/** Every caller shares the one load; after a failed one the next call tries again. */
function loadDiagramRenderer(): Promise<Mermaid> {
  loading ??= import('mermaid').then(
    ({ default: renderer }) => renderer,
    error => {
      loading = undefined;
      throw error;
    },
  );
  return loading;
}

/** Gives the address of the image. */
export async function renderMermaid(source: string, dark: boolean): Promise<string> {
  const renderer = await loadDiagramRenderer();
  // An image knows only the system's fonts, and the texts have to be measured in what it will show.
  const font = getComputedStyle(document.documentElement).getPropertyValue('--diagram-font').trim();
  renderer.initialize({
    startOnLoad: false,
    // Otherwise a drawing of the failure stays in the page.
    suppressErrorRendering: true,
    securityLevel: 'strict',
    theme: dark ? 'dark' : 'default',
    fontFamily: font || FALLBACK_FONT,
    htmlLabels: false,
    flowchart: { htmlLabels: false },
  });
  renders += 1;
  const { svg } = await renderer.render(`tarn-mermaid-${renders}`, source);
  return svgAddress(sizeSvgFromViewBox(svg));
}
