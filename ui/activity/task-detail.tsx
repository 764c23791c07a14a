import { elapsedTime, type ShellTask } from '../../src/application/activity/shell-tasks.ts';
import { toolErrorText, toolOutputText } from '../../src/application/texts/tool-texts.ts';
import type { SubagentRecord } from '../../src/domain/chats/chat-records.ts';
import { useT } from '../app/use-t.ts';
import { ToolOutputView } from '../chats/tools/tool-output-view.tsx';
import { Icon } from '../kit/icon.tsx';
import { Spinner } from '../kit/spinner.tsx';
import { DetailFrame, useStatusLine } from './detail-frame.tsx';
import { StopTask } from './tasks-box.tsx';

interface TaskDetailProps {
  readonly chatId: string;
  readonly task: ShellTask;
  readonly subagents: readonly SubagentRecord[];
  readonly now: number;
}

/** A command, and what it prints while it runs. */
export function TaskDetail({ chatId, task, subagents, now }: TaskDetailProps) {
  const t = useT();
  const { title, command, output, error, status, agentId } = task;
  const agent = subagents.find(({ id }) => id === agentId);
  const note = useStatusLine(status, elapsedTime(task, now));
  return (
    <DetailFrame
      icon={status === 'running' ? <Spinner /> : <Icon name="terminal" size={14} />}
      title={title}
      note={note}
      actions={<StopTask chatId={chatId} task={task} />}
    >
      {agentId !== null && (
        <p className="detail-frame-note">
          {t('activity.byAgent', { name: agent?.title || t('activity.agentUntitled') })}
        </p>
      )}
      <span className="detail-frame-label">{t('activity.command')}</span>
      <ToolOutputView text={command} />
      <span className="detail-frame-label">{t('activity.output')}</span>
      {output ? (
        <ToolOutputView text={toolOutputText(t, output)} />
      ) : (
        <p className="detail-frame-note">{t('activity.noOutput')}</p>
      )}
      {error && <p className="detail-frame-error selectable">{toolErrorText(t, error) ?? error}</p>}
    </DetailFrame>
  );
}
