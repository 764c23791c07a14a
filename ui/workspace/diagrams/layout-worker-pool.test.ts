import { expect, onTestFinished, test } from 'vitest';
import { openComponentPage } from '../../../test/support/window/component-page.ts';
import type { LayoutWorkerPool as Pool } from './layout-worker-pool.ts';

declare const LayoutWorkerPool: typeof Pool;

async function openPool() {
  const opened = await openComponentPage(
    new URL('./layout-worker-pool.fixture.ts', import.meta.url),
  );
  onTestFinished(() => opened[Symbol.asyncDispose]());
  return opened.page;
}

test('elements get their places and keep what the worker never saw', async () => {
  const page = await openPool();
  const placed = await page.evaluate(async () => {
    const draw = () => 'drawn';
    const children = ['a', 'b'].map(id => ({ id, width: 30, height: 20, draw }));
    const edges = [{ id: 'e', sources: ['a'], targets: ['b'], labels: [{ text: 'x', draw }] }];
    const graph = { id: 'root', layoutOptions: { algorithm: 'layered' }, children, edges };
    const result = (await new LayoutWorkerPool().layout(graph)) as unknown as typeof graph;
    return {
      places: result.children.map(child => 'x' in child && 'y' in child && child.draw()),
      label: result.edges[0]?.labels[0]?.draw(),
      untouched: !children.some(child => 'x' in child),
    };
  });
  expect(placed).toEqual({ places: ['drawn', 'drawn'], label: 'drawn', untouched: true });
});

test('a pool that is closed ends its workers, fails what they did, and starts no more', async () => {
  const page = await openPool();
  const outcome = await page.evaluate(async () => {
    const workers = { started: 0, ended: new Set<Worker>() };
    const Real = Worker;
    window.Worker = class extends Real {
      constructor(script: string | URL) {
        super(script);
        workers.started += 1;
      }
      override terminate() {
        workers.ended.add(this);
        super.terminate();
      }
    };
    const pool = new LayoutWorkerPool();
    const running = [pool.layout({ id: 'a' }), pool.layout({ id: 'b' })];
    pool.terminateWorker();
    const all = await Promise.allSettled([...running, pool.layout({ id: 'c' })]);
    const codes = all.map(one => one.status === 'rejected' && one.reason.code);
    return { codes, started: workers.started, ended: workers.ended.size };
  });
  const codes = Array(3).fill('diagram-layout-worker-terminated');
  expect(outcome).toEqual({ codes, started: 2, ended: 2 });
});

test('a worker that cannot start fails only its own call', async () => {
  const page = await openPool();
  const code = await page.evaluate(async () => {
    const Real = Worker;
    window.Worker = class extends Real {
      constructor() {
        super('data:text/javascript,throw 1');
      }
    };
    const pool = new LayoutWorkerPool();
    const failed = await pool.layout({ id: 'a' }).catch(error => error.code);
    window.Worker = Real;
    await pool.layout({ id: 'b' });
    return failed;
  });
  expect(code).toBe('diagram-layout-worker-failed');
});
