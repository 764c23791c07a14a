import type { PeerChat } from '../../../src/application/computers/peers-state.ts';
import { useHomeApp, useHomeStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';
import './deferred-messages-list.css';

/** What leaves as soon as the computer is back. */
export function DeferredMessagesList({ chat }: { readonly chat: PeerChat }) {
  const t = useT();
  const { peers } = useHomeApp();
  const state = useHomeStore(store => store.peers.state);
  const { deferred = [], deferredSending = [], deferredChecking = [] } = state;
  const own = deferred.filter(
    ({ deviceId, chatId }) => deviceId === chat.deviceId && chatId === chat.chatId,
  );
  if (own.length === 0) return null;
  const working = (id: string) => {
    if (deferredSending.includes(id)) return t('peers.deferred.sending');
    return deferredChecking.includes(id) ? t('peers.deferred.checking') : null;
  };
  return (
    <ul className="deferred-messages" aria-label={t('peers.deferred.list')}>
      {own.map(({ id, text }) => (
        <li key={id}>
          <Icon name="clock" />
          <span className="deferred-messages-text selectable">{text}</span>
          <Button
            size="sm"
            variant="text"
            busy={working(id) !== null}
            onClick={() => void peers.cancelDeferred(id)}
          >
            {working(id) ?? t('common.cancel')}
          </Button>
        </li>
      ))}
    </ul>
  );
}
