/** A project of another computer: its chats over there, and the place to begin another. */
import { useEffect, useMemo } from 'react';
import { listedPeerChats } from '../../../src/application/computers/listed-peer-chats.ts';
import type { PeerChat } from '../../../src/domain/computers/peer-views.ts';
import { isDeviceReachable } from '../../../src/domain/computers/peers.ts';
import { useHomeApp, useHomeStore } from '../../app/app-context.tsx';
import { useNow } from '../../app/use-now.ts';
import { useT } from '../../app/use-t.ts';
import { useSelection } from '../../bulk/use-selection.ts';
import { ChatTable } from '../../chats/table/chat-table.tsx';
import { CompactPlaceBadge } from '../../frame/place-badge.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Page } from '../../kit/page.tsx';
import { isUnfinished, PeerOutcomeCallout } from '../chat/peer-outcomes.tsx';
import { NewPeerTaskForm } from './new-peer-task-form.tsx';
import './peer-project-page.css';

const CLOCK_MS = 60_000;
const NO_CHATS: readonly PeerChat[] = [];
/** What is done with many chats at once is done on their own computer. */
const NO_IDS: readonly string[] = [];

interface PeerProjectPageProps {
  readonly deviceId: string;
  /** Of the project. */
  readonly name: string;
}

export function PeerProjectPage({ deviceId, name }: PeerProjectPageProps) {
  const t = useT();
  const { peers } = useHomeApp();
  const now = useNow(CLOCK_MS);
  const device = useHomeStore(state => state.peers.state.devices.find(({ id }) => id === deviceId));
  const view = useHomeStore(state => state.peers.views[deviceId]);
  const outcomes = useHomeStore(state => state.peers.outcomes);
  const all = view?.chats ?? NO_CHATS;
  const chats = useMemo(
    () =>
      all
        .filter(({ project }) => project === name)
        .toSorted((one, other) => other.updatedAt - one.updatedAt),
    [all, name],
  );
  const groups = useMemo(
    () => [{ key: 'all', chats: device ? listedPeerChats([{ device, chats }]) : [] }],
    [device, chats],
  );
  const selection = useSelection(NO_IDS);
  useEffect(() => peers.prefetch(true), [peers]);

  const [server = null, ...otherPlaces] = new Set(chats.map(chat => chat.server ?? null));
  const onlyServer = otherPlaces.length === 0 ? server : null;
  // A new task takes its folders and its access from the latest that runs on the computer itself.
  const example = chats.find(chat => !chat.server);
  const mayStart =
    device !== undefined &&
    isDeviceReachable(device) &&
    view?.level === 'drive' &&
    view.error === null;
  const failedStarts = Object.values(outcomes).filter(
    outcome =>
      outcome.deviceId === deviceId &&
      outcome.method === 'chat.create' &&
      isUnfinished(outcome) &&
      chats.some(({ id }) => id === outcome.chatId),
  );
  const computer = device?.name ?? '';
  return (
    <Page title={name} mark={<Icon name="folder" size={20} />}>
      <p className="peer-project-place">
        {device && <CompactPlaceBadge computer={device} server={onlyServer} />}
        {onlyServer === null
          ? t('peers.projectOn', { name: computer })
          : t('peers.projectOnServer', { server: onlyServer, name: computer })}
      </p>
      {example && mayStart && (
        <NewPeerTaskForm deviceId={deviceId} likeChatId={example.id} computer={computer} />
      )}
      {failedStarts.map(outcome => (
        <PeerOutcomeCallout key={outcome.requestId} outcome={outcome} name={computer} />
      ))}
      {!device || chats.length === 0 ? (
        <EmptyState icon="sparkles" title={t('project.noChats')} />
      ) : (
        <ChatTable groups={groups} now={now} selection={selection} />
      )}
    </Page>
  );
}
