/** How the agent sums a turn up, and what it offers to do next. */
import type { ComponentProps } from 'react';
import type { RecapAction, RecapPart } from '../../../src/domain/chats/message-parts.ts';
import { useApp } from '../../app/app-context.tsx';
import { Button } from '../../kit/button.tsx';
import { Markdown } from '../../markdown/markdown.tsx';
import { useScopedState } from '../scoped-state.tsx';
import { PartActions } from './part-card.tsx';
import './recap-actions.css';

interface RecapActionsProps {
  readonly chatId: string;
  readonly part: RecapPart;
  /** It closes the chat's newest answer. */
  readonly latest: boolean;
  /** The user speaks to the agent that wrote it, and not to one above that. */
  readonly actionable: boolean;
}

interface SentReply {
  readonly index: number;
  readonly pending: boolean;
}

export function RecapActions({ chatId, part, latest, actionable }: RecapActionsProps) {
  const actions = latest && actionable ? part.actions : [];
  return (
    <div className="recap">
      <Markdown source={part.recap} />
      {part.ask && <p className="recap-ask">{part.ask}</p>}
      {actions.length > 0 && <Actions chatId={chatId} partId={part.id} actions={actions} />}
    </div>
  );
}

interface ActionsProps {
  readonly chatId: string;
  readonly partId: string;
  readonly actions: readonly RecapAction[];
}

function Actions({ chatId, partId, actions }: ActionsProps) {
  const app = useApp();
  const [sent, setSent] = useScopedState<SentReply | null>(`recap:${partId}:reply`, null);

  const reply = async (index: number, text: string) => {
    setSent({ index, pending: true });
    const hasLeft = await app.toasts.guarded(app.chats.sendTo(chatId, text), false);
    setSent(hasLeft ? { index, pending: false } : null);
  };
  const propsOf = (action: RecapAction, index: number): ComponentProps<typeof Button> => {
    switch (action.kind) {
      case 'reply': {
        const isSent = sent?.index === index;
        return {
          icon: isSent ? 'check' : undefined,
          busy: isSent && sent.pending,
          disabled: sent !== null,
          onClick: () => reply(index, action.text),
        };
      }
      case 'commit':
        return {
          icon: 'check',
          title: action.message,
          onClick: () => app.workspace.requestCommit(chatId, action.message),
        };
      case 'open_changes':
        return { icon: 'gitBranch', onClick: () => app.workspace.openWorkspaceTab('changes') };
      case 'open_preview':
        return {
          icon: 'globe',
          title: action.url,
          onClick: () => app.workspace.openArtifact(action.url),
        };
    }
  };

  return (
    <PartActions>
      {actions.map((action, index) => (
        <Button
          key={index}
          variant={index === 0 ? 'primary' : 'default'}
          {...propsOf(action, index)}
        >
          {action.label}
        </Button>
      ))}
    </PartActions>
  );
}
