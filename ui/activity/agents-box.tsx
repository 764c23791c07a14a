import { elapsedTime } from '../../src/application/activity/shell-tasks.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import type { SubagentRecord } from '../../src/domain/chats/chat-records.ts';
import { useApp } from '../app/app-context.tsx';
import { useAction } from '../app/use-action.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { ActivityMark } from './activity-mark.tsx';
import { SideBox, SideRow, StopButton } from './side-box.tsx';
import './agents-box.css';

interface AgentsBoxProps {
  readonly chatId: string;
  readonly subagents: readonly SubagentRecord[];
  readonly error: string | undefined;
  readonly now: number;
}

export function AgentsBox({ chatId, subagents, error, now }: AgentsBoxProps) {
  const t = useT();
  const { chats } = useApp();
  return (
    <SideBox title={t('activity.agents')}>
      {error !== undefined && <LoadFailure chatId={chatId} error={error} />}
      {subagents.map(agent => (
        <SideRow
          key={agent.id}
          icon={<ActivityMark status={agent.status} />}
          title={agent.title || t('activity.agentUntitled')}
          elapsed={elapsedTime(agent, now)}
          onOpen={() => chats.openActivity({ kind: 'agent', id: agent.id })}
          stop={
            agent.status === 'running' && (
              <StopButton
                label={t('activity.stopAgent')}
                onStop={() => void chats.stopActivity(chatId, agent.id)}
              />
            )
          }
        />
      ))}
    </SideBox>
  );
}

function LoadFailure({ chatId, error }: { readonly chatId: string; readonly error: string }) {
  const t = useT();
  const { history } = useApp();
  const { busy, run } = useAction({ exclusive: true });
  return (
    <div className="agents-box-failure" role="alert">
      <p>{t('activity.loadFailed')}</p>
      <p>{errorMessageText(t, error)}</p>
      <Button
        size="sm"
        icon="refresh"
        busy={busy}
        onClick={() => run(() => history.loadSubagents(chatId))}
      >
        {t('common.retry')}
      </Button>
    </div>
  );
}
