/** Which builds of the application the user gets. */
export const UPDATE_CHANNELS = ['stable', 'nightly'] as const;

export type UpdateChannel = (typeof UPDATE_CHANNELS)[number];
