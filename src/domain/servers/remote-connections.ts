/** A server of the user's on which agents can work, as the screens see it. */
export interface RemoteConnectionInfo {
  readonly id: string;
  readonly name: string;
  /** "custom" once the user has named it. */
  readonly nameSource?: 'automatic' | 'custom';
  readonly address: string;
  readonly kind: 'opencode' | 'supervisor' | 'cloud';
  /** Set on servers of the managed cloud. */
  readonly managed?: 'tarn-cloud';
  readonly workspaceId?: string;
  readonly status: 'connected' | 'connecting' | 'disconnected' | 'incompatible' | 'error';
  readonly error: string | null;
  /** How it keeps its tasks apart; absent where they share the rights of one user. */
  readonly isolation?: 'firecracker' | 'bubblewrap';
  /** Whether a server that is connected directly may use the models of the account. */
  readonly router?: {
    readonly status: 'unlinked' | 'authorizing' | 'linked' | 'expired' | 'error';
  };
}
