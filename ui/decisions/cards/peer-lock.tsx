import { useT } from '../../app/use-t.ts';
import type { PeerChatAccess } from '../../computers/peer-chat-context.ts';
import { Icon } from '../../kit/icon.tsx';

/** Says why a request of another computer can't be answered from here. */
export function PeerLock({
  peer: { online, drive, deviceName },
}: {
  readonly peer: PeerChatAccess;
}) {
  const t = useT();
  const reachable = t(drive ? 'peers.desktopOnlyThere' : 'peers.viewOnly', { name: deviceName });
  return (
    <LockedNote text={online ? reachable : t('peers.answerWhenOnline', { name: deviceName })} />
  );
}

export function LockedNote({ text }: { readonly text: string }) {
  return (
    <p className="request-hint request-locked">
      <Icon name="lock" size={12} />
      {text}
    </p>
  );
}
