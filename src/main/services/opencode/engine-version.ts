/** The one version of the agent engine that we ship, and with which servers must agree. */
export const OPENCODE_VERSION = '1.19.5';
