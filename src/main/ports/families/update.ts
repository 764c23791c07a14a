import { messageOf } from '../../../shared/unknown-values.ts';
import { UPDATE_CHANNEL_SETTING } from '../../core/updates/create-update-service.ts';
import { log } from '../../services/log/log.ts';
import { saveProfileSetting } from '../../services/store/profile-settings.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export function updateMethods({
  updates,
  store,
}: Pick<PortContext, 'updates' | 'store'>): PortHandlers<'update'> {
  return {
    'update.state': async () => updates.current(),
    'update.check': () => updates.check(),
    'update.install': () => updates.install(),
    async 'update.setChannel'(channel) {
      saveProfileSetting(store, UPDATE_CHANNEL_SETTING, channel);
      // What the new feed offers arrives as events.
      updates.setChannel(channel).catch(error => log(`updates: ${messageOf(error)}`));
    },
  };
}
