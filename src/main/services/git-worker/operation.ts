import type { z } from 'zod';

/** Each has a thread of its own, so that work of one kind never waits behind another. */
export type LaneName = 'git' | 'replace' | 'remoteText' | 'snapshots';

export interface Operation<Args extends readonly unknown[], Result> {
  readonly lane: LaneName;
  /** What the caller gets; fields that it doesn't name are dropped. */
  readonly result: z.ZodType<Result>;
  /** Imports the code that does the work: only the lane's thread calls it. */
  readonly load: () => Promise<(...args: Args) => Result | Promise<Result>>;
}

export type OperationTable = Readonly<Record<string, Operation<never, unknown>>>;

/** The operations of a table as its callers see them. */
export type Operations<Table> = {
  readonly [Name in keyof Table]: Table[Name] extends Operation<infer Args, infer Result>
    ? (...args: Args) => Promise<Result>
    : never;
};

export function operation<Args extends readonly unknown[], Result>(
  lane: LaneName,
  result: z.ZodType<NoInfer<Result>>,
  load: Operation<Args, Result>['load'],
): Operation<Args, Result> {
  return { lane, result, load };
}
