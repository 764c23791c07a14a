import { build } from 'vite';
import { diagramLayout } from '../../../scripts/diagram-layout.ts';

/** Texts by file name: "page.js" runs the module, "index.html" is a page with an element "#root" for it. */
export type Bundle = ReadonlyMap<string, string>;

/**
 * A module with all that it imports, ready for a browser. A `whole` one has also what it would load
 * later, and runs as a plain script too, which can't ask for its own address.
 */
export async function bundle(module: string, { whole = false } = {}): Promise<Bundle> {
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    base: './',
    plugins: [diagramLayout],
    // React's two kinds of build don't mix, and Vite chooses one by this variable.
    define: {
      'process.env.NODE_ENV': JSON.stringify(
        process.env.NODE_ENV === 'production' ? 'production' : 'development',
      ),
    },
    build: {
      write: false,
      // Workers stand beside the module, where the page looks for all of its files.
      assetsDir: '',
      minify: false,
      target: 'chrome130',
      lib: { entry: module, formats: ['es'], fileName: 'page' },
      rolldownOptions: {
        output: { codeSplitting: !whole },
        // Workers are bundled on the way, and a busy machine takes its time.
        checks: { bundlerTimings: false },
      },
    },
  });
  const files = new Map<string, string>();
  for (const part of [result].flat()) {
    for (const file of 'output' in part ? part.output : []) {
      const text = file.type === 'chunk' ? file.code : String(file.source);
      files.set(
        file.fileName,
        whole ? text.replaceAll('import.meta.url', 'document.baseURI') : text,
      );
    }
  }
  const styles = [...files.keys()]
    .filter(name => name.endsWith('.css'))
    .map(name => `<link rel="stylesheet" href="${name}">`);
  return files.set(
    'index.html',
    `<!doctype html><html lang="en"><title>Test</title><link rel="icon" href="data:,">${styles.join('')}
<div id="root"></div><script type="module" src="page.js"></script></html>`,
  );
}
