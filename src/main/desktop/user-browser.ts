/** Where the user's own pages of the web live: apart from all agents, and from other profiles. */
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { isLoopbackHostname } from '../../shared/loopback.ts';
import type { BrowsingShell } from '../../shell/guest-pages.ts';
import type { DesktopShell } from '../../shell/shell.ts';
import type { Core } from '../core/core.ts';
import { profilePartition } from '../services/account/profiles.ts';
import { PREVIEW_SCHEME } from '../services/previews/previews.ts';
import { WebTabs } from '../windows/web-tabs.ts';
import { openedProfile } from './opened-profile.ts';

const PARTITION = 'tarn-browser';

export function createWebTabs(
  shell: DesktopShell,
  core: Pick<Core, 'guestPreviewProtocolHandler'>,
): WebTabs {
  return new WebTabs({
    partition() {
      if (!canBrowse(shell)) throw new VerdalError('feature-not-available');
      return shell.guestPartition({
        name: profilePartition(PARTITION, shell.dataFolder, openedProfile(shell.dataFolder)),
        stored: true,
        rules: { route: ({ hostname }) => (isLoopbackHostname(hostname) ? 'direct' : 'system') },
        schemes: { [PREVIEW_SCHEME]: request => core.guestPreviewProtocolHandler(request) },
      });
    },
  });
}

function canBrowse(shell: DesktopShell): shell is BrowsingShell {
  return 'guestPartition' in shell;
}
