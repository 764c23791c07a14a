/** A server of the user's on which agents can work, as the screens see it. */
export interface RemoteConnectionInfo {
  readonly id: string;
  readonly name: string;
  readonly address: string;
  readonly kind: 'opencode' | 'supervisor' | 'cloud';
  readonly status: 'connected' | 'connecting' | 'disconnected' | 'incompatible' | 'error';
  readonly error: string | null;
}
