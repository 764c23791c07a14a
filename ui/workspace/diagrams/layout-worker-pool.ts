/**
 * Places the elements of diagrams. It stands in the place of the layout engine's own entry: every call
 * has a worker of its own, which ends with it, so that no failed diagram can harm a later one.
 */
import engineModule, { type ELK, type ELKConstructorArguments } from 'elkjs/lib/elk-api.js';
import workerScript from 'elkjs/lib/elk-worker.min.js?url';
import { VerdalError } from '../../../src/domain/ports/port-errors.ts';
import { type LayoutElement, layoutGraphCopy, mergeLayoutResult } from './layout-graph.ts';

const Engine = engineModule.default;

export class LayoutWorkerPool {
  readonly #options: ELKConstructorArguments;
  /** Cancels the calls under way. */
  readonly #active = new Set<() => void>();
  #closed = false;

  constructor(options: ELKConstructorArguments = {}) {
    this.#options = options;
  }

  async layout(
    graph: LayoutElement,
    options?: Parameters<ELK['layout']>[1],
  ): Promise<LayoutElement> {
    const copy = layoutGraphCopy(graph);
    // Every graph has an id: the engine refuses one without.
    const placed = await this.#run(engine => engine.layout(copy as { id: string }, options));
    return mergeLayoutResult(graph, { ...placed });
  }

  knownLayoutAlgorithms(): ReturnType<ELK['knownLayoutAlgorithms']> {
    return this.#run(engine => engine.knownLayoutAlgorithms());
  }

  knownLayoutOptions(): ReturnType<ELK['knownLayoutOptions']> {
    return this.#run(engine => engine.knownLayoutOptions());
  }

  knownLayoutCategories(): ReturnType<ELK['knownLayoutCategories']> {
    return this.#run(engine => engine.knownLayoutCategories());
  }

  /** For good: what is under way fails, and so does every later call. */
  terminateWorker(): void {
    this.#closed = true;
    for (const cancel of this.#active) cancel();
    this.#active.clear();
  }

  async #run<Result>(task: (engine: ELK) => Promise<Result>): Promise<Result> {
    if (this.#closed) throw new VerdalError('diagram-layout-worker-terminated');
    const { promise: failure, reject } = Promise.withResolvers<never>();
    const engine = new Engine({
      ...this.#options,
      workerFactory() {
        const worker = new Worker(workerScript);
        const fail = () => reject(new VerdalError('diagram-layout-worker-failed'));
        worker.addEventListener('error', fail, { once: true });
        return worker;
      },
    });
    const cancel = () => {
      reject(new VerdalError('diagram-layout-worker-terminated'));
      engine.terminateWorker();
    };
    this.#active.add(cancel);
    try {
      return await Promise.race([task(engine), failure]);
    } finally {
      this.#active.delete(cancel);
      engine.terminateWorker();
    }
  }
}

export default LayoutWorkerPool;
