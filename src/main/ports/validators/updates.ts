import { UPDATE_CHANNELS } from '../../../domain/updates/update-channels.ts';
import { choice } from './ipc-validate.ts';

export const updateChannel = choice('update channel', UPDATE_CHANNELS);
