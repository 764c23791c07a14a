/** What the system lets this application see and do in other programs. */
import type { HostPermissions } from '../../../domain/sandbox/sandbox-state.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { log } from '../../services/log/log.ts';
import type { Services } from '../create-services.ts';

export async function hostPermissions({
  platform,
  osPermissions,
  sandbox,
}: Pick<Services, 'platform' | 'osPermissions' | 'sandbox'>): Promise<HostPermissions> {
  // A look at the screen would make macOS ask the user.
  if (platform.os === 'darwin') return osPermissions.hostPermissions();
  try {
    const { createHostBackend } = await import(
      '../../services/host-bridge/backends/create-host-backend.ts'
    );
    const { os, packaged } = platform;
    return await (await createHostBackend(os, { packaged })).permissions();
  } catch (error) {
    log(`host permissions: ${messageOf(error)}`);
    return sandbox.hostPermissions();
  }
}
