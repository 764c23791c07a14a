export interface AccountUser {
  readonly name: string;
  readonly email: string;
}

/** Whether and how this computer is signed in to the account. */
export type AuthState =
  | { readonly kind: 'signed-out'; readonly routerUrl: string }
  /** `url` is the page that was opened in the browser. */
  | { readonly kind: 'waiting-browser'; readonly routerUrl: string; readonly url: string }
  | {
      readonly kind: 'signed-in';
      readonly routerUrl: string;
      readonly user: AccountUser;
      readonly keyLabel: string;
    }
  | { readonly kind: 'expired'; readonly routerUrl: string; readonly reason: string };
