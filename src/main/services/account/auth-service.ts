import type { AuthState } from '../../../domain/auth-state.ts';
import type { Listener } from '../../../shared/emitter.ts';
import type { IssuedCredential } from './device-credential.ts';

/** Signs the user in to the account through the browser, and keeps this computer's router key. */
export interface AuthService {
  /** Takes up the stored sign-in; completes once the router has been asked whether it still holds. */
  restore(): Promise<AuthState>;
  current(): AuthState;
  callbackLanguage(): 'ru' | 'en';
  /** Never leaves the main process. */
  key(): string | undefined;
  /** The only router that the held key may be sent to. */
  routerUrl(): string;
  /** Gives the function that ends the subscription. */
  subscribe(listener: Listener<AuthState>): () => void;
  /** Takes over a key that was issued elsewhere for the same account. */
  adoptCredential(input: IssuedCredential, replacingRevoked?: boolean): Promise<void>;
  /** Completes when signed in, cancelled or failed. */
  signIn(routerUrl: string): Promise<AuthState>;
  cancelSignIn(options?: { readonly preserveIssued?: boolean }): void;
  reopenBrowser(): Promise<void>;
  signOut(): Promise<AuthState>;
  /** Forgets the key here; whoever issued it decides how long it lives. */
  detachCredential(): Promise<void>;
  /** The router refused the held key. */
  expire(reason: string): Promise<void>;
}
