/** A chat of another computer in the table. What is done with it is done over there. */
import {
  isPeerChatAwaiting,
  type ListedPeerChat,
} from '../../../src/application/computers/listed-peer-chats.ts';
import {
  connectionForServer,
  serverDisplayName,
  serverKind,
} from '../../../src/application/servers/server-names.ts';
import { relativeTimeText } from '../../../src/application/texts/formats.ts';
import { platformIcon } from '../../../src/application/texts/names.ts';
import { chatTitleText } from '../../../src/application/texts/title-texts.ts';
import { useHomeApp, useHomeStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { CompactPlaceBadge } from '../../frame/place-badge.tsx';
import { classNames } from '../../kit/class-names.ts';
import { FadeText } from '../../kit/fade-text.tsx';
import { Icon } from '../../kit/icon.tsx';
import { IconLabel } from '../../kit/icon-label.tsx';
import { Spinner } from '../../kit/spinner.tsx';

interface PeerChatRowProps {
  readonly listed: ListedPeerChat;
  readonly now: number;
  readonly selecting: boolean;
  readonly showPlace: boolean;
  readonly showProject: boolean;
}

export function PeerChatRow({ listed, now, selecting, showPlace, showProject }: PeerChatRowProps) {
  const { device, chat } = listed;
  const t = useT();
  const home = useHomeApp();
  const title = chatTitleText(t, chat);
  const isAwaiting = isPeerChatAwaiting(chat);
  const mark = isAwaiting ? 'awaiting' : chat.status === 'error' && 'error';
  return (
    <li className={classNames('chat-table-row is-elsewhere', isAwaiting && 'is-awaiting')}>
      <button
        type="button"
        className="chat-table-cells"
        title={title}
        aria-disabled={selecting}
        onClick={() => {
          if (!selecting) void home.openPeerChat(device.id, chat.id);
        }}
      >
        <span className="chat-table-name">
          <FadeText text={title} deferMeasurement>
            {title}
          </FadeText>
          {chat.status === 'running' && !isAwaiting && (
            <Spinner label={t('chats.status.running')} />
          )}
          {!showPlace && <CompactPlaceBadge computer={device} server={chat.server} />}
        </span>
        {showPlace && <PeerPlace listed={listed} />}
        {showProject &&
          (chat.project ? (
            <IconLabel
              className="chat-table-project is-known"
              icon="folder"
              text={chat.project}
              title={chat.project}
            />
          ) : (
            <span className="chat-table-project">{t('chats.noProject')}</span>
          ))}
        <span className="chat-table-cost" />
        <span className={classNames('chat-table-time', mark && `is-${mark}`)}>
          {mark ? t(`chats.status.${mark}`) : relativeTimeText(t, chat.updatedAt, now)}
        </span>
      </button>
      <span
        className="bulk-box is-locked"
        title={selecting ? t('chats.bulk.peerLocked') : undefined}
      >
        <Icon name="lock" size={12} />
      </span>
    </li>
  );
}

function PeerPlace({ listed: { device, chat } }: Pick<PeerChatRowProps, 'listed'>) {
  const t = useT();
  // The server may be known here too, or only over there.
  const connection = useHomeStore(state =>
    connectionForServer(chat.serverRef, [
      ...state.remoteConnections,
      ...(state.sources[device.id]?.servers ?? []),
    ]),
  );
  const there = t('peers.onComputer', { name: device.name });
  if (!chat.server) {
    return (
      <IconLabel
        className="chat-table-place"
        icon={platformIcon(device.platform)}
        text={device.name}
        title={there}
      />
    );
  }
  const name = connection ? serverDisplayName(t, connection) : chat.server;
  return (
    <IconLabel
      className="chat-table-place"
      icon={connection ? serverKind(connection) : 'server'}
      text={`${name} · ${device.name}`}
      title={`${t('project.home.onServer', { name })} · ${there}`}
    />
  );
}
