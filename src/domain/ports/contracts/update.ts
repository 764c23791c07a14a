import type { UpdateState } from '../../updates/update-state.ts';

export interface UpdateContract {
  state(): UpdateState | null;
  check(): CheckedUpdate;
}

export interface CheckedUpdate extends Partial<UpdateState> {
  readonly version: string | null;
  readonly downloaded: boolean;
  /** Whether the application installs updates itself. */
  readonly enabled: boolean;
}
