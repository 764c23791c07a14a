/** A newer build of the application, and how far it has come onto this computer. */
export type UpdateState = {
  /** The version on offer. */
  readonly version: string | null;
  readonly downloaded: boolean;
  readonly installing: boolean;
  /** In percent. */
  readonly progress: number | null;
  /** An offer that the user has to download and install. */
  readonly manual: ManualUpdate | null;
  /** Whether the application installs updates itself. */
  readonly automatic?: boolean;
  readonly channel?: UpdateChannel;
};

export interface ManualUpdate {
  readonly version: string;
  readonly url: string;
}

/** Which builds of the application the user gets. */
export const UPDATE_CHANNELS = ['stable', 'nightly'] as const;

export type UpdateChannel = (typeof UPDATE_CHANNELS)[number];

export const DEFAULT_UPDATE_CHANNEL: UpdateChannel = 'stable';
