import { useT } from '../app/use-t.ts';
import { usePeerChat } from '../computers/peer-chat-context.ts';
import { Skeleton } from '../kit/skeleton.tsx';
import './chat-skeleton.css';

/** The outline of a conversation, while a history takes long to load. */
export function ChatSkeleton() {
  const t = useT();
  const peer = usePeerChat();
  const label = peer ? t('chat.loadingFrom', { name: peer.deviceName }) : t('chat.loading');
  return (
    <div className="chat-skeleton" role="status" aria-label={label}>
      <Skeleton className="chat-skeleton-bubble" width="42%" height={40} />
      <Skeleton width="96%" />
      <Skeleton width="88%" />
      <Skeleton width="56%" />
      <Skeleton className="chat-skeleton-bubble" width="30%" height={40} />
      <Skeleton width="92%" />
      <Skeleton width="68%" />
    </div>
  );
}
