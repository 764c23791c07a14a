import type { AuthState } from '../../domain/auth-state.ts';
import type { BalanceSnapshot } from '../../domain/router-records.ts';
import type { SandboxState } from '../../domain/sandbox-state.ts';
import type { PortsApi } from '../../shared/ports-api.ts';
import type { AppPorts, PickLocalFiles } from './app-ports.ts';

/** What a window has to know of its computer before it can show anything. */
export interface KnownStates {
  readonly auth: AuthState;
  readonly balance: BalanceSnapshot;
  readonly sandbox: SandboxState;
}

export interface PortsOptions {
  /** Remembered from the page's last start: nothing is waited for. */
  readonly initial?: KnownStates;
  /** Registers what has to happen each time a lost connection is back. */
  readonly resumed?: (resync: () => void) => void;
  /** The computer shown has a dialog that takes several files at once. */
  readonly nativeFileDialog?: boolean;
  readonly pickLocalFiles?: PickLocalFiles;
}

export declare function createPorts(raw: PortsApi, options?: PortsOptions): Promise<AppPorts>;
