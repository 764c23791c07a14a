import type { HostBackend, HostBackendOptions } from './host-backend.ts';

type Creator = (options: HostBackendOptions) => Promise<HostBackend>;

/** Each system's own part loads only on that system: `async options => (await import(…)).create…(options)`. */
const CREATORS: { readonly [Platform in NodeJS.Platform]?: Creator } = {};

/** The desktop of this system. Starts no program. */
export async function createHostBackend(
  platform: NodeJS.Platform = process.platform,
  options: HostBackendOptions = {},
): Promise<HostBackend> {
  const create = CREATORS[platform];
  if (!create) throw new Error(`desktop-platform-unsupported: ${platform}`);
  return create(options);
}
