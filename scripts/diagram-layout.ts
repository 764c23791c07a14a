/** Lets the diagram renderer place its elements by our workers, and not in the page itself. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Plugin } from 'vite';

const root = join(import.meta.dirname, '..');
const WORKER = '\0layout-worker';

const REPLACED: Readonly<Record<string, string>> = {
  'elkjs/lib/elk.bundled.js': join(root, 'ui/workspace/diagrams/layout-worker-pool.ts'),
  'elkjs/lib/elk-worker.min.js?url': WORKER,
};

export const diagramLayout: Plugin = {
  name: 'diagram-layout',
  enforce: 'pre',
  resolveId: source => REPLACED[source] ?? null,
  /** Always a file of its own: the browser takes no worker of that size from an address. */
  async load(id) {
    if (id !== WORKER) return null;
    const source = await readFile(join(root, 'node_modules/elkjs/lib/elk-worker.min.js'), 'utf8');
    const file = this.emitFile({ type: 'asset', name: 'layout-worker.js', source });
    return `export default import.meta.ROLLUP_FILE_URL_${file};`;
  },
};
