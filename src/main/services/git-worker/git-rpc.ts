/**
 * What the worker threads do: each operation is a line, with its lane, the schema of its result and
 * the import of its function, whose arguments are the caller's. Arguments and results are copied
 * between threads: records, lists, texts, numbers and bytes, no functions and no classes.
 */
import type { OperationTable } from './operation.ts';

export const gitRpc = {} satisfies OperationTable;
