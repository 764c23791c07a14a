/** All that goes on in a chat beside its answer, read once for its page, its panel and its tools. */
import { createContext, type ReactNode, useContext, useMemo } from 'react';
import { type LatestPlan, latestPlan } from '../../src/application/activity/latest-plan.ts';
import { chatTasks, type ShellTask } from '../../src/application/activity/shell-tasks.ts';
import type { MessageRecord, SubagentRecord } from '../../src/domain/chats/chat-records.ts';
import type { PreviewServer } from '../../src/domain/preview-servers/preview-server.ts';
import { useStore } from '../app/app-context.tsx';
import { type ChatMessages, useChatMessages } from '../chats/use-chat-messages.ts';
import { usePreviewServers } from './use-preview-servers.ts';

export interface ChatActivity extends ChatMessages {
  readonly subagents: readonly SubagentRecord[];
  /** Why they could not be read. */
  readonly subagentError: string | undefined;
  /** Commands, also those of subagents, in the order in which they began. */
  readonly tasks: readonly ShellTask[];
  readonly plan: LatestPlan | null;
  readonly servers: readonly PreviewServer[];
}

const NO_MESSAGES: readonly MessageRecord[] = [];
const NO_SUBAGENTS: readonly SubagentRecord[] = [];

const ActivityContext = createContext<ChatActivity | null>(null);

interface ChatActivityProviderProps {
  readonly chatId: string;
  readonly children: ReactNode;
}

/** Draws only those who ask for the activity again while an answer grows. */
export function ChatActivityProvider({ chatId, children }: ChatActivityProviderProps) {
  const { messages, undone } = useChatMessages(chatId);
  const subagents = useStore(state => state.subagents[chatId]) ?? NO_SUBAGENTS;
  const subagentError = useStore(state => state.subagentErrors[chatId]);
  const servers = usePreviewServers(chatId);
  const tasks = useMemo(() => chatTasks(messages ?? NO_MESSAGES, subagents), [messages, subagents]);
  const plan = useMemo(() => latestPlan(messages ?? NO_MESSAGES), [messages]);
  const activity = useMemo(
    () => ({ messages, undone, subagents, subagentError, tasks, plan, servers }),
    [messages, undone, subagents, subagentError, tasks, plan, servers],
  );
  return <ActivityContext value={activity}>{children}</ActivityContext>;
}

export function useChatActivity(): ChatActivity {
  const activity = useContext(ActivityContext);
  if (!activity) throw new Error('ChatActivityProvider missing');
  return activity;
}

/** Whether there is anything for the panel to show. */
export function hasActivity({ plan, tasks, subagents, subagentError, servers }: ChatActivity) {
  return (
    plan !== null ||
    tasks.length + subagents.length + servers.length > 0 ||
    subagentError !== undefined
  );
}
