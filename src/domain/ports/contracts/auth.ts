import type { AuthState } from '../../account/auth-state.ts';

export interface AuthContract {
  state(): AuthState;
  signIn(routerUrl: string): AuthState;
  cancelSignIn(): void;
  reopenBrowser(): void;
  signOut(): AuthState;
}
