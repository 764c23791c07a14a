export interface AccountUser {
  readonly name: string;
  readonly email: string;
}

/** Why the last sign-in came to nothing, unless the user wanted it so. */
export type SignInFailure = 'keyring' | 'other';

/** Whether and how this computer is signed in to the account. */
export type AuthState =
  | { readonly kind: 'signed-out'; readonly routerUrl: string; readonly failure?: SignInFailure }
  | {
      readonly kind: 'waiting-browser';
      readonly routerUrl: string;
      /** The page on which the user lets this computer in. */
      readonly url: string;
      /** No browser could be opened with it: the user has to do that. */
      readonly unopened?: true;
    }
  | {
      readonly kind: 'signed-in';
      readonly routerUrl: string;
      readonly user: AccountUser;
      readonly keyLabel: string;
    }
  | { readonly kind: 'expired'; readonly routerUrl: string; readonly reason: string };
