/** How much of what we measure and of what it is measured by, one right after the other. */
export interface Sample {
  readonly ours: number;
  readonly reference: number;
}

export interface Benchmark {
  readonly name: string;
  readonly reference: string;
  /** Milliseconds when it names none. */
  readonly unit?: 'ms' | 'MB' | '% of a core';
  /** Windows open on the given X11 display. */
  measure(display: string): Promise<readonly Sample[]>;
}

export async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const begin = performance.now();
  await work();
  return performance.now() - begin;
}
