import { elapsedTime } from '../../src/application/activity/shell-tasks.ts';
import type { MessageRecord, SubagentRecord } from '../../src/domain/chats/chat-records.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { AnswerEnd } from '../chats/feed/answer-end.tsx';
import { MessageParts } from '../chats/feed/message-parts.tsx';
import { Spinner } from '../kit/spinner.tsx';
import { SelectableText } from '../markdown/selectable-text.tsx';
import { ActivityMark } from './activity-mark.tsx';
import { DetailFrame, useStatusLine } from './detail-frame.tsx';
import { StopButton } from './side-box.tsx';

interface AgentDetailProps {
  readonly chatId: string;
  readonly agent: SubagentRecord;
  readonly now: number;
}

/** What a subagent was told, and all that it has done. */
export function AgentDetail({ chatId, agent, now }: AgentDetailProps) {
  const t = useT();
  const { chats } = useApp();
  const { id, title, status, messages } = agent;
  const isRunning = status === 'running';
  const isQuiet = !messages.some(
    message => message.role === 'assistant' && message.parts.length > 0,
  );
  const note = useStatusLine(status, elapsedTime(agent, now));
  return (
    <DetailFrame
      icon={<ActivityMark status={status} />}
      title={title || t('activity.agentUntitled')}
      note={note}
      actions={
        isRunning && (
          <StopButton
            label={t('activity.stopAgent')}
            onStop={() => void chats.stopActivity(chatId, id)}
          />
        )
      }
    >
      {messages.map(message => (
        <AgentMessage key={message.id} {...{ chatId, message, isRunning }} />
      ))}
      {isQuiet && (
        <p className="detail-frame-note">
          {isRunning && <Spinner />}
          {t('activity.agentQuiet')}
        </p>
      )}
    </DetailFrame>
  );
}

interface AgentMessageProps {
  readonly chatId: string;
  readonly message: MessageRecord;
  readonly isRunning: boolean;
}

function AgentMessage({ chatId, message, isRunning }: AgentMessageProps) {
  const t = useT();
  if (message.role === 'assistant') {
    return (
      <div>
        <MessageParts chatId={chatId} message={message} plansLive={isRunning} />
        <AnswerEnd chatId={chatId} message={message} />
      </div>
    );
  }
  if (message.text === '') return null;
  return (
    <div>
      <span className="detail-frame-label">{t('activity.agentTask')}</span>
      <p>
        <SelectableText text={message.text} />
      </p>
    </div>
  );
}
