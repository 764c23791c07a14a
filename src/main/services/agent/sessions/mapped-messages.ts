interface Mapped<Result> {
  readonly inputs: readonly unknown[];
  readonly result: Result;
}

/**
 * Gives the same object again as long as all that it was made from is the same. The engine's records
 * and the cards are replaced, never changed, so comparing them costs next to nothing.
 */
export class MappedMessages<Key extends object, Result> {
  readonly #known = new WeakMap<Key, Mapped<Result>>();

  get(key: Key, inputs: readonly unknown[], map: () => Result): Result {
    const known = this.#known.get(key);
    if (known && isSame(known.inputs, inputs)) return known.result;
    const result = map();
    this.#known.set(key, { inputs, result });
    return result;
  }
}

export function isSame(one: readonly unknown[], other: readonly unknown[]): boolean {
  return one.length === other.length && one.every((item, index) => item === other[index]);
}
