/** A chat on a server can be answered only while that is connected. */
import { chatTarget, targetReachable } from '../../../src/application/tasks/task-places.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { IconLabel } from '../../kit/icon-label.tsx';

export function useServerOffline(chatId: string): boolean {
  return useStore(
    ({ chats, remoteConnections }) =>
      !targetReachable(chatTarget(chats, chatId), remoteConnections),
  );
}

export function ServerOfflineNote() {
  const t = useT();
  return (
    <p className="request-hint" role="status">
      <IconLabel icon="lock" text={t('decisions.serverOffline')} />
    </p>
  );
}
