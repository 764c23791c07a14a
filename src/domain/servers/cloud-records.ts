/** What the managed cloud offers, and what it would charge. */

export interface CloudRegion {
  readonly id: string;
  readonly name: string;
  readonly endpoint: string;
}

/** A prepared disk from which an environment can start. */
export interface CloudImage {
  readonly id: string;
  readonly region: string;
  readonly artifactDigest: string;
  readonly createdAt: number;
}

/** Amounts are whole millionths of a rouble. */
export interface CloudQuote {
  readonly ref: string;
  readonly taskScopeId: string;
  readonly expiresAt: number;
  readonly currency: 'RUB';
  readonly computeMicros: number;
  readonly storageMicros: number;
  readonly totalMicros: number;
}
