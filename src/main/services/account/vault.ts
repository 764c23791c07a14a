/** Seals texts so that only this user of this computer can read them. It may have to ask the user. */
export interface Vault {
  isAvailable(): Promise<boolean>;
  encrypt(text: string): Promise<Uint8Array>;
  decrypt(sealed: Uint8Array): Promise<string>;
  /** The code that tells the user why it isn't available. */
  unavailableReason?(): Promise<string | undefined>;
}

/** There is no keyring, or it stays locked. */
export class VaultUnavailableError extends Error {}
