/** Lets the diagram renderer place its elements by our workers, and not in the page itself. */
import { join } from 'node:path';
import type { Plugin } from 'vite';

const POOL = join(import.meta.dirname, '../ui/workspace/diagrams/layout-worker-pool.ts');

export const diagramLayout: Plugin = {
  name: 'diagram-layout',
  enforce: 'pre',
  resolveId: source => (source === 'elkjs/lib/elk.bundled.js' ? POOL : null),
};
