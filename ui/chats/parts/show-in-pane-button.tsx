import type { ShowPart } from '../../../src/domain/chats/message-parts.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { usePeerChat } from '../../computers/peer-chat-context.ts';
import { Button } from '../../kit/button.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import { shownPane } from '../../workspace/panes.ts';
import { useShownPath } from './use-shown-path.ts';
import './show-in-pane-button.css';

const ICONS: Readonly<Record<ShowPart['pane'], IconName>> = {
  files: 'file',
  changes: 'gitBranch',
  terminal: 'terminal',
  browser: 'globe',
};

interface ShowInPaneButtonProps {
  readonly chatId: string;
  readonly part: ShowPart;
}

/** What the agent points the user to, in the panel beside the chat. */
export function ShowInPaneButton({ chatId, part }: ShowInPaneButtonProps) {
  const t = useT();
  const { workspace } = useApp();
  const { pane, path, line, server } = part;
  const shown = useShownPath(path ?? '').path;
  const peer = usePeerChat();
  if (!shownPane(pane) || peer) return null;
  const place = path === null ? server : line === null ? shown : `${shown}:${line}`;
  return (
    <Button
      size="sm"
      icon={ICONS[pane]}
      className="show-in-pane"
      title={path ?? undefined}
      onClick={() => workspace.showPart(chatId, part)}
    >
      {t('chat.show.open', { where: place ?? t(`chat.show.pane.${pane}`) })}
    </Button>
  );
}
