/** Takes every step, whatever becomes of the others, and gives what went wrong. */
export function failuresOf(steps: readonly (() => void)[]): readonly unknown[] {
  const failures: unknown[] = [];
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      failures.push(error);
    }
  }
  return failures;
}
