/** What waits for the user on their other computers. It is answered in its chat. */
import { waitText } from '../../../src/application/decisions/wait-text.ts';
import { chatTitleText } from '../../../src/application/texts/title-texts.ts';
import type { PeerComputer } from '../../../src/domain/computers/peers.ts';
import { useHomeApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { CompactPlaceBadge } from '../../frame/place-badge.tsx';
import { Icon } from '../../kit/icon.tsx';
import './peer-decisions.css';

interface PeerDecisionsProps {
  readonly computers: readonly PeerComputer[];
  readonly now: number;
}

export function PeerDecisions({ computers, now }: PeerDecisionsProps) {
  const t = useT();
  const home = useHomeApp();
  const waiting = computers.flatMap(({ device, chats, decisions }) =>
    decisions.map(decision => {
      const chat = chats.find(({ id }) => id === decision.chatId);
      return { ...decision, device, title: chatTitleText(t, chat ?? decision.chatTitle) };
    }),
  );
  if (waiting.length === 0) return null;
  const heading = t('decisions.otherComputers');
  return (
    <section aria-label={heading}>
      <h2 className="peer-decisions-heading">
        {heading} · {waiting.length}
      </h2>
      <ul className="peer-decisions">
        {waiting.map(({ device, chatId, partId, kind, summary, title, askedAt }) => (
          <li key={`${device.id}:${partId}`}>
            <button type="button" onClick={() => void home.openPeerChat(device.id, chatId)}>
              <Icon name={kind === 'permission' ? 'hand' : 'split'} />
              <span className="peer-decision-text">
                {summary}
                <small>
                  <CompactPlaceBadge computer={device} /> {device.name} · {title}
                </small>
              </span>
              <small>{waitText(t, now - askedAt)}</small>
              <Icon name="chevronRight" size={12} />
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
