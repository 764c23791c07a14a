import { useCallback, useMemo } from 'react';
import { stepDetailsMode } from '../../../src/application/app/default-settings.ts';
import { chatStatus } from '../../../src/application/chats/stored-chats.ts';
import type { AssistantMessage } from '../../../src/domain/chats/chat-records.ts';
import { useStore } from '../../app/app-context.tsx';
import { usePeerChat } from '../../computers/peer-chat-context.ts';
import { AgentOutput } from '../journal/agent-output.tsx';
import type { RenderPart } from '../journal/render-part.ts';
import { RecapActions } from '../parts/recap-actions.tsx';
import { ScopedStateProvider } from '../scoped-state.tsx';
import { isInLiveTurn } from './live-turn.ts';
import { PartView } from './part-view.tsx';
import { useKeptParts } from './use-kept-parts.ts';

interface MessagePartsProps {
  readonly chatId: string;
  readonly message: AssistantMessage;
  /** For a subagent's answer: whether it is at work. What it offers is meant for the agent above it. */
  readonly plansLive?: boolean;
}

/** The body of an answer: its parts, and the last recap. */
export function MessageParts({ chatId, message, plansLive }: MessagePartsProps) {
  const mode = useStore(state => stepDetailsMode(state.settings.stepDetails));
  const live = useStore(
    state =>
      plansLive ??
      isInLiveTurn(state.messages[chatId] ?? [], message.id, chatStatus(state, chatId)),
  );
  // What is offered on another computer is taken up there.
  const actionable = usePeerChat() === null && plansLive === undefined;
  const latest = useStore(
    state =>
      state.messages[chatId]?.findLast(({ role }) => role === 'assistant')?.id === message.id,
  );
  const interrupted = message.interrupted === true;
  const all = useKeptParts(message.parts);
  const parts = useMemo(() => all.filter(part => part.type !== 'recap'), [all]);
  const recap = all.findLast(part => part.type === 'recap');
  const renderPart = useCallback<RenderPart>(
    (part, options) => (
      <PartView {...{ chatId, part, live, interrupted, actionable }} {...options} />
    ),
    [chatId, live, interrupted, actionable],
  );
  return (
    <>
      <ScopedStateProvider scope={`${message.id}/${mode}`}>
        <AgentOutput {...{ parts, mode, live, renderPart }} />
      </ScopedStateProvider>
      {recap && (
        <div className="journal-block">
          <RecapActions chatId={chatId} part={recap} latest={latest} actionable={actionable} />
        </div>
      )}
    </>
  );
}
