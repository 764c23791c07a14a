import { hash } from 'node:crypto';
import type { EgressPolicy } from './egress-policy.ts';

/**
 * The policies of all live environments by their tokens. They are kept under digests: how long a
 * look-up takes tells nothing about a token.
 */
export class EgressPolicies {
  readonly #policies = new Map<string, EgressPolicy>();

  set(token: string, policy: EgressPolicy): void {
    this.#policies.set(hash('sha256', token), policy);
  }

  delete(token: string): void {
    this.#policies.delete(hash('sha256', token));
  }

  readonly policyFor = (token: string): EgressPolicy | null =>
    this.#policies.get(hash('sha256', token)) ?? null;
}
