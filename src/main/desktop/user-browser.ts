/** Where the user's own pages of the web live: apart from all agents, and from other profiles. */
import { isLoopbackHostname } from '../../shared/loopback.ts';
import type { BrowsingShell } from '../../shell/guest-pages.ts';
import type { Core } from '../core/core.ts';
import { profilePartition } from '../services/account/profiles.ts';
import { PREVIEW_SCHEME } from '../services/previews/previews.ts';
import { WebTabs } from '../windows/web-tabs.ts';
import { openedProfile } from './opened-profile.ts';

const PARTITION = 'tarn-browser';

export function createWebTabs(
  shell: BrowsingShell,
  core: Pick<Core, 'guestPreviewProtocolHandler'>,
): WebTabs {
  return new WebTabs({
    partition: () =>
      shell.guestPartition({
        name: profilePartition(PARTITION, shell.dataFolder, openedProfile(shell.dataFolder)),
        stored: true,
        rules: { route: ({ hostname }) => (isLoopbackHostname(hostname) ? 'direct' : 'system') },
        schemes: { [PREVIEW_SCHEME]: request => core.guestPreviewProtocolHandler(request) },
      }),
  });
}
