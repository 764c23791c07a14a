/**
 * The base itself when the change brings nothing new, so that who compares by identity sees that
 * nothing happened.
 */
export function shallowMerge<Base extends object>(base: Base, change: Partial<Base>): Base {
  for (const key in change) {
    if (!Object.is(base[key], change[key])) return { ...base, ...change };
  }
  return base;
}
