/** Settings saved elsewhere before the page listens: only the newest matter, and only if unread. */
import { IPC, type SettingsSnapshot } from '../shared/ipc.ts';
import type { HostChannels } from './host-channels.ts';

export function settingsChanges(host: HostChannels) {
  let held: SettingsSnapshot | undefined;
  const stopHolding = host.on(IPC.windowSettingsChanged, settings => {
    held = settings;
  });

  return {
    onSettingsChanged(listener: (settings: SettingsSnapshot) => void): () => void {
      const stopListening = host.on(IPC.windowSettingsChanged, listener);
      stopHolding();
      const newest = held;
      held = undefined;
      if (newest) listener(newest);
      return stopListening;
    },

    /** Settings that the page reads itself are newer than what was held when it asked. */
    async load(request: () => Promise<unknown>): Promise<unknown> {
      const known = held;
      const answer = await request();
      const answered = typeof answer === 'object' && answer !== null;
      if (answered && held === known) held = undefined;
      return answer;
    },
  };
}
