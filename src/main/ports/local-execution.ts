export const HOST_LOCAL_UNAVAILABLE = 'host-local-execution-unavailable';

/** Stands in for what acts on this computer itself, where the core only hosts others. */
export async function refuseLocally(): Promise<never> {
  throw new Error(HOST_LOCAL_UNAVAILABLE);
}
