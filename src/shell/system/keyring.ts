/** One secret of this application in the keyring of the user's Linux desktop (Secret Service). */
import { boundToUs, runProgram } from './run-program.ts';

/** A locked keyring asks the user for its password, who may have to look it up first. */
const USER_LIMIT_MS = 3 * 60_000;

export type KeyringAnswer =
  | { readonly state: 'open'; readonly secret: string }
  /** It holds the secret but doesn't give it, because the user has not unlocked it. */
  | { readonly state: 'locked' }
  | { readonly state: 'missing' };

export interface SecretKeeper {
  /** Whether the desktop has a keyring at all; asks the user nothing. */
  isThere(): Promise<boolean>;
  read(): Promise<KeyringAnswer>;
  /** In place of the earlier one. */
  write(secret: string): Promise<void>;
}

export class Keyring implements SecretKeeper {
  readonly #label: string;
  readonly #attributes: readonly string[];

  /** Whoever gives the same label and attributes means the same secret. Neither is kept secret. */
  constructor(label: string, attributes: Readonly<Record<string, string>>) {
    this.#label = label;
    this.#attributes = ['application', label, ...Object.entries(attributes).flat()];
  }

  /** Whether the desktop has a keyring at all; asks the user nothing. */
  async isThere(): Promise<boolean> {
    return this.#ask(['search']).then(
      () => true,
      () => false,
    );
  }

  /** Asks the user to unlock it where that is necessary. */
  async read(): Promise<KeyringAnswer> {
    const found = await this.#ask(['search', '--unlock']);
    const secret = found.match(/^secret = (.+)$/m)?.[1];
    if (secret) return { state: 'open', secret };
    return { state: found.trim() === '' ? 'missing' : 'locked' };
  }

  /** In place of the earlier one. Asks the user as `read` does. */
  async write(secret: string): Promise<void> {
    await this.#ask(['store', `--label=${this.#label}`], secret);
  }

  /** The secret goes through pipes only: everybody can see the words of a command. */
  async #ask(words: readonly string[], input = ''): Promise<string> {
    const call = boundToUs({
      program: 'secret-tool',
      args: [...words, ...this.#attributes],
      // In a locale that the system lacks it would refuse every letter beyond ASCII.
      env: { LC_ALL: 'C.UTF-8' },
      input,
    });
    const { code, output, complaints } = await runProgram(call, AbortSignal.timeout(USER_LIMIT_MS));
    if (code !== 0) throw new Error(`the keyring refuses: ${complaints.trim()}`);
    return output;
  }
}
