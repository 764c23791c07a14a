import { parentPort } from 'node:worker_threads';
import { messageOf, ownValue } from '../../../shared/unknown-values.ts';
import type { RequestFrame, ResponseFrame } from './frames.ts';
import type { OperationTable } from './operation.ts';

/** Answers the main thread's calls from a worker thread, each as soon as it is done. */
export function serveOperations(table: OperationTable): void {
  parentPort?.on('message', async ({ id, op, args }: RequestFrame) => {
    const answer = (frame: ResponseFrame) => parentPort?.postMessage(frame);
    try {
      const operation = ownValue(table, op);
      if (!operation) throw new Error('git-operation-unknown');
      const work = await operation.load();
      // Both ends know the operation by the same line of the table.
      answer({ id, ok: true, result: await work(...(args as never)) });
    } catch (error) {
      answer({ id, ok: false, error: describe(error) });
    }
  });
}

function describe(error: unknown) {
  const message = messageOf(error);
  if (!(error instanceof Error)) return { name: 'Error', message };
  const code = 'code' in error && ['string', 'number'].includes(typeof error.code);
  return { name: error.name, message, ...(code && { code: error.code }) };
}
