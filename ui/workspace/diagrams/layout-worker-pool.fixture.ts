import { LayoutWorkerPool } from './layout-worker-pool.ts';

Object.assign(window, { LayoutWorkerPool });
