import { updateChannelOf } from '../../../domain/updates/release-feed.ts';
import { log } from '../../services/log/log.ts';
import { readProfileSetting } from '../../services/store/profile-settings.ts';
import type { UpdateService } from '../../services/updates/update-service.ts';
import type { Profile } from '../open-profile.ts';

/** The setting of the profile that holds the chosen channel. */
export const UPDATE_CHANNEL_SETTING = 'updateChannel';

export function createUpdateService({
  platform,
  store,
  settings,
  send,
}: Pick<Profile, 'platform' | 'store' | 'settings' | 'send'>): UpdateService {
  const updates = platform.updates({
    auto: () => settings.doc.updates?.auto ?? true,
    channel: updateChannelOf(readProfileSetting(store, UPDATE_CHANNEL_SETTING, null)),
    onState: state => send({ port: 'update', ...state }),
    log,
  });
  for (const event of ['resume', 'unlock-screen'] as const) {
    platform.onPower(event, () => updates.wake());
  }
  return updates;
}
