import type { HostBackend, HostBackendOptions } from './host-backend.ts';

type Creator = (options: HostBackendOptions) => Promise<HostBackend>;

/** Each system's own part loads only on that system. */
const CREATORS: { readonly [Platform in NodeJS.Platform]?: Creator } = {
  darwin: async options =>
    (await import('./darwin/darwin-backend.ts')).createDarwinBackend(options),
  win32: async options => (await import('./win32/win32-backend.ts')).createWin32Backend(options),
  linux: async options => (await import('./linux/linux-backend.ts')).createLinuxBackend(options),
};

/** The desktop of this system. Starts no program. */
export async function createHostBackend(
  platform: NodeJS.Platform = process.platform,
  options: HostBackendOptions = {},
): Promise<HostBackend> {
  const create = CREATORS[platform];
  if (!create) throw new Error(`desktop-platform-unsupported: ${platform}`);
  return create(options);
}
