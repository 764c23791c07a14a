/**
 * The tools over the top of a chat: its requests, how its agent works, and in a narrow window what the
 * panel would show.
 */
import { type RefObject, useRef, useState } from 'react';
import type { OpenActivity } from '../../src/application/app/ui-state.ts';
import { userTurns } from '../../src/application/chats/chat-feed.ts';
import { shortcutLabel } from '../../src/application/texts/shortcut-labels.ts';
import type { TextKey } from '../../src/application/texts/translator.ts';
import type { MessageRecord } from '../../src/domain/chats/chat-records.ts';
import { useApp, useCapabilities, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { useWindowKeys } from '../app/use-window-keys.ts';
import { usePeerChat } from '../computers/peer-chat-context.ts';
import { IconButton } from '../kit/icon-button.tsx';
import type { IconName } from '../kit/icon-paths.ts';
import { Popover } from '../kit/overlays/popover.tsx';
import { AgentSettingsPanel } from '../tasks/agent-settings/agent-settings-panel.tsx';
import { ActivityPanel, type ActivitySection } from './activity-panel.tsx';
import { type ChatActivity, useChatActivity } from './chat-activity.tsx';
import { nearbyRequest } from './nearby-request.ts';
import { RequestHistory } from './request-history.tsx';
import './activity-rail.css';

interface ActivityRailProps {
  readonly chatId: string;
  /** There is no room for the panel beside the chat. */
  readonly compact: boolean;
  readonly feedRef: RefObject<HTMLElement | null>;
  readonly goTo: (messageId: string) => void;
}

type OpenPopover = 'timeline' | ActivitySection;

const SECTIONS: readonly {
  readonly id: ActivitySection;
  readonly label: TextKey;
  readonly icon: IconName;
  readonly isFilled: (activity: ChatActivity) => boolean;
}[] = [
  {
    id: 'plan',
    label: 'chat.plan.title',
    icon: 'check',
    isFilled: ({ plan }) => plan !== null,
  },
  {
    id: 'servers',
    label: 'activity.servers',
    icon: 'globe',
    isFilled: ({ servers }) => servers.length > 0,
  },
  {
    id: 'agents',
    label: 'activity.agents',
    icon: 'bot',
    isFilled: ({ subagents, subagentError }) => subagents.length > 0 || subagentError !== undefined,
  },
  {
    id: 'tasks',
    label: 'activity.tasks',
    icon: 'terminal',
    isFilled: ({ tasks }) => tasks.length > 0,
  },
];

const SECTION_OF: Readonly<Record<OpenActivity['kind'], ActivitySection>> = {
  agent: 'agents',
  server: 'servers',
  task: 'tasks',
};

export function ActivityRail({ chatId, compact, feedRef, goTo }: ActivityRailProps) {
  const t = useT();
  const { chats } = useApp();
  const { clientPlatform } = useCapabilities();
  const activity = useChatActivity();
  const detail = useStore(state => state.ui.activity);
  const peer = usePeerChat();
  const [open, setOpen] = useState<OpenPopover | null>(null);
  const anchor = useRef<HTMLButtonElement>(null);
  const messages = activity.messages ?? [];
  const hasRequests = userTurns(messages).length > 0;
  useRequestKeys(messages, feedRef, goTo);

  const section = open === 'timeline' ? null : open;
  const offered = compact ? SECTIONS.filter(({ isFilled }) => isFilled(activity)) : [];
  const isOffered = (one: ActivitySection) => offered.some(({ id }) => id === one);
  const detailed = detail && SECTION_OF[detail.kind];
  // The side panel takes over, or a step of the feed has opened details that are seen here alone.
  if (section && !isOffered(section)) setOpen(null);
  else if (!section && detailed && isOffered(detailed)) setOpen(detailed);

  const toggle = (popover: OpenPopover) => {
    if (compact) chats.openActivity(null);
    setOpen(open === popover ? null : popover);
  };
  const close = () => {
    if (section) chats.openActivity(null);
    setOpen(null);
  };
  const button = (popover: OpenPopover) => ({
    size: 'sm' as const,
    active: open === popover,
    ref: open === popover ? anchor : undefined,
    onClick: () => toggle(popover),
  });
  return (
    <div className="activity-rail">
      {hasRequests && (
        <IconButton
          {...button('timeline')}
          icon="clock"
          label={t('timeline.title')}
          title={`${t('timeline.title')} (${shortcutLabel('Alt+↑/↓', clientPlatform)})`}
        />
      )}
      {peer && (
        <IconButton
          size="sm"
          icon="gitBranch"
          label={t('peers.changes.open')}
          onClick={() => peer.openChanges()}
        />
      )}
      {offered.map(({ id, label, icon }) => (
        <IconButton key={id} {...button(id)} icon={icon} label={t(label)} />
      ))}
      <AgentSettingsPanel />
      <Popover
        key={open}
        open={open !== null}
        onClose={close}
        anchor={anchor}
        label={t(SECTIONS.find(({ id }) => id === section)?.label ?? 'timeline.title')}
        placement="bottom"
        align="end"
        width={360}
        className="activity-rail-popover"
      >
        {section ? (
          <ActivityPanel key={chatId} chatId={chatId} section={section} />
        ) : (
          <RequestHistory
            messages={messages}
            onPick={messageId => {
              close();
              goTo(messageId);
            }}
          />
        )}
      </Popover>
    </div>
  );
}

/** Alt+Up and Alt+Down lead from request to request, wherever on the chat's page the focus is. */
function useRequestKeys(
  messages: readonly MessageRecord[],
  feedRef: RefObject<HTMLElement | null>,
  goTo: (messageId: string) => void,
): void {
  useWindowKeys(event => {
    const { key, altKey, ctrlKey, metaKey, target } = event;
    if (!altKey || ctrlKey || metaKey || (key !== 'ArrowUp' && key !== 'ArrowDown')) return;
    const feed = feedRef.current;
    const page = feed?.closest('.chat-page');
    if (event.defaultPrevented || !feed || !(target instanceof Node) || !page?.contains(target))
      return;
    const request = nearbyRequest(messages, feed, key === 'ArrowUp');
    if (!request) return;
    event.preventDefault();
    goTo(request.id);
  });
}
