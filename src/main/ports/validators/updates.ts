import { UPDATE_CHANNELS } from '../../../domain/updates/update-state.ts';
import { choice } from './ipc-validate.ts';

export const updateChannel = choice('update channel', UPDATE_CHANNELS);
