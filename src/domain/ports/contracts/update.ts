import type { UpdateChannel, UpdateState } from '../../updates/update-state.ts';

export interface UpdateContract {
  state(): UpdateState | null;
  check(): CheckedUpdate;
  /** False in a build that can't install updates. */
  install(): boolean;
  setChannel(channel: UpdateChannel): void;
}

export interface CheckedUpdate extends Partial<UpdateState> {
  readonly version: string | null;
  readonly downloaded: boolean;
  /** Whether the application installs updates itself. */
  readonly enabled: boolean;
}
