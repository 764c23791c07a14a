interface Kept<Result> {
  readonly inputs: readonly unknown[];
  readonly result: Result;
}

/**
 * Gives the same object again as long as all that it was made from is the same. For keys and inputs
 * that are replaced, never changed, so that comparing them costs next to nothing.
 */
export class KeptResults<Key extends object, Result> {
  readonly #kept = new WeakMap<Key, Kept<Result>>();

  get(key: Key, inputs: readonly unknown[], make: () => Result): Result {
    const kept = this.#kept.get(key);
    if (kept && isSame(kept.inputs, inputs)) return kept.result;
    const result = make();
    this.#kept.set(key, { inputs, result });
    return result;
  }
}

export function isSame(one: readonly unknown[], other: readonly unknown[]): boolean {
  return one.length === other.length && one.every((item, index) => item === other[index]);
}
