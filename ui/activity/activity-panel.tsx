/** What goes on in a chat besides its answer: its plan, servers, subagents and commands. */
import { useState } from 'react';
import { isPlanLive } from '../../src/application/activity/latest-plan.ts';
import type { OpenActivity } from '../../src/application/app/ui-state.ts';
import { chatStatus } from '../../src/application/chats/stored-chats.ts';
import { useStore } from '../app/app-context.tsx';
import { useNow } from '../app/use-now.ts';
import { useT } from '../app/use-t.ts';
import { PlanSteps, planProgress } from '../chats/parts/plan-card.tsx';
import { classNames } from '../kit/class-names.ts';
import { AgentDetail } from './agent-detail.tsx';
import { AgentsBox } from './agents-box.tsx';
import { type ChatActivity, hasActivity, useChatActivity } from './chat-activity.tsx';
import { ServerLog } from './server-log.tsx';
import { ServersBox } from './servers-box.tsx';
import { SideBox } from './side-box.tsx';
import { TaskDetail } from './task-detail.tsx';
import { TasksBox } from './tasks-box.tsx';
import { useHeldValue } from './use-held-value.ts';
import './activity-panel.css';

export type ActivitySection = 'plan' | 'servers' | 'agents' | 'tasks';

interface ActivityPanelProps {
  readonly chatId: string;
  /** Draws this box alone, for a popover. */
  readonly section?: ActivitySection | undefined;
}

/** Key it by the chat's id: what is folded, and what was there from the start, is each chat's own. */
export function ActivityPanel({ chatId, section }: ActivityPanelProps) {
  const t = useT();
  const current = useChatActivity();
  const open = useStore(state => state.ui.activity);
  const activity = useHeldValue(hasActivity(current) ? current : null);
  const late = useComesLate(current.messages !== undefined, activity !== null);
  const running = [...current.tasks, ...current.subagents].some(
    ({ status }) => status === 'running',
  );
  const now = useNow(1000, running);
  if (!activity) return null;
  const detail = open && detailOf(chatId, activity, open, now);
  return (
    <section
      className={classNames(
        'activity-panel',
        section ? 'is-popover' : 'is-side',
        late && 'is-late',
        detail && 'has-detail',
      )}
      aria-label={t('activity.region')}
    >
      {detail || <Boxes {...{ chatId, activity, section, now }} />}
    </section>
  );
}

/** Whether the first of it came after the chat had been shown: it then slides in. */
function useComesLate(isLoaded: boolean, hasContent: boolean): boolean {
  const [hadContent, setHadContent] = useState<boolean>();
  if (isLoaded && hadContent === undefined) setHadContent(hasContent);
  return hadContent === false;
}

/** Nothing when what was open has gone. */
function detailOf(chatId: string, activity: ChatActivity, { kind, id }: OpenActivity, now: number) {
  const { tasks, subagents, servers } = activity;
  if (kind === 'task') {
    const task = tasks.find(task => task.id === id);
    return task && <TaskDetail key={id} {...{ chatId, task, subagents, now }} />;
  }
  if (kind === 'agent') {
    const agent = subagents.find(agent => agent.id === id);
    return agent && <AgentDetail key={id} {...{ chatId, agent, now }} />;
  }
  const server = servers.find(({ name }) => name === id);
  return server && <ServerLog key={id} server={server} />;
}

interface BoxesProps extends ActivityPanelProps {
  readonly activity: ChatActivity;
  readonly now: number;
}

function Boxes({ chatId, activity, section, now }: BoxesProps) {
  const { plan, servers, subagents, subagentError, tasks } = activity;
  const isAsked = (box: ActivitySection) => section === undefined || section === box;
  return (
    <>
      {plan && isAsked('plan') && <PlanBox {...{ chatId, activity }} plan={plan} />}
      {servers.length > 0 && isAsked('servers') && <ServersBox servers={servers} />}
      {(subagents.length > 0 || subagentError !== undefined) && isAsked('agents') && (
        <AgentsBox {...{ chatId, subagents, now }} error={subagentError} />
      )}
      {tasks.length > 0 && isAsked('tasks') && <TasksBox {...{ chatId, tasks, now }} />}
    </>
  );
}

interface PlanBoxProps {
  readonly chatId: string;
  readonly activity: ChatActivity;
  readonly plan: NonNullable<ChatActivity['plan']>;
}

function PlanBox({ chatId, activity, plan }: PlanBoxProps) {
  const t = useT();
  const status = useStore(state => chatStatus(state, chatId));
  return (
    <SideBox title={t('chat.plan.title')} note={t('chat.plan.progress', planProgress(plan.part))}>
      <PlanSteps part={plan.part} live={isPlanLive(plan, activity.messages ?? [], status)} />
    </SideBox>
  );
}
