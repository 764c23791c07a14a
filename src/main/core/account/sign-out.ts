import { forgetSecret } from '../../services/log/secrets.ts';
import type { Account } from './account.ts';

/** Signs the user out, and ends what ran for them: each service hands in its step when it is built. */
export class SignOut {
  readonly #steps: (() => unknown)[] = [];

  add(step: () => unknown): void {
    this.#steps.push(step);
  }

  /** All at once. Fails with what has failed when the others are through. */
  async run({ auth, key: currentKey }: Pick<Account, 'auth' | 'key'>): Promise<void> {
    const key = currentKey();
    const outcomes = await Promise.allSettled([
      auth.signOut(),
      ...this.#steps.map(async step => step()),
    ]);
    if (key !== undefined) forgetSecret(key);
    const failures = outcomes.flatMap(outcome =>
      outcome.status === 'rejected' ? [outcome.reason] : [],
    );
    const [failure] = failures;
    if (failures.length > 1) {
      throw new AggregateError(failures, 'sign-out cleanup failed', { cause: failure });
    }
    if (failure !== undefined) throw failure;
  }
}
