/** The waits between the attempts of a network operation that is tried again. */
export const NETWORK_RETRY_DELAYS_MS: readonly number[] = [3000, 6000, 9000, 12_000, 15_000];
