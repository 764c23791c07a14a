/** The environment of a whole local agent, and the tokens that it was ever given. */
import type { ChatRecord, ChatStatus } from '../../../src/domain/chats/chat-records.ts';
import type { TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import type { AgentOptions } from '../../../src/main/services/agent/agent-options.ts';
import { AgentEnvironment } from '../../../src/main/services/agent/environment/agent-environment.ts';
import { AgentEvents } from '../../../src/main/services/agent/events/agent-events.ts';
import { AgentPrompt } from '../../../src/main/services/agent/prompt/agent-prompt.ts';
import { AgentSessions } from '../../../src/main/services/agent/sessions/agent-sessions.ts';
import { newSessionState } from '../../../src/main/services/agent/sessions/session-state.ts';
import { SANDBOX_KEY_PREFIX } from '../../../src/shared/build-settings.ts';
import { statusOf } from '../records/status-of.ts';
import { startTestAgent, type TestAgentOptions } from './test-agent.ts';

export type EnvironmentService = 'relay' | 'egress' | 'hostBridge';

/** What each service answers to a token that it does not know. */
const REFUSALS = { relay: 401, egress: 407, hostBridge: 401 };

export async function startTestEnvironment(options: TestAgentOptions) {
  const issued = new Map<string, EnvironmentService>();
  const agent = await startTestAgent(options);
  const { context, approvals } = agent.service;
  const prompt = new AgentPrompt(context);
  const sessions = new AgentSessions(context, approvals, prompt, (_, work) => work());
  const events = new AgentEvents(context, sessions, approvals);
  const environment = new AgentEnvironment(context, prompt, sessions, approvals, events);
  Object.assign(context.options, recordingTokens({ ...context.options }, issued));

  const answerTo = (token: string, service: EnvironmentService, target = options.router.url) => {
    const { relay, egress, hostBridge } = context.options;
    switch (service) {
      case 'relay':
        return statusOf(`http://127.0.0.1:${relay()?.port}/v1/models`, {
          authorization: `Bearer ${SANDBOX_KEY_PREFIX}${token}`,
        });
      case 'hostBridge':
        return statusOf(`${hostBridge()?.url}/mcp`, { authorization: `Bearer ${token}` });
      case 'egress':
        return statusOf(`http://127.0.0.1:${egress()?.port}`, {
          path: target,
          'proxy-authorization': `Bearer ${token}`,
        });
    }
  };
  return {
    context,
    environment,
    prompt,
    answerTo,
    /** A chat with a session, which holds the environment while it is busy. */
    chat(settings: Partial<TaskSettings> = {}, chatStatus: ChatStatus = 'idle'): ChatRecord {
      const { id } = agent.newChat({ modelId: 'openai/stand-in-large', ...settings });
      context.sessions.set(`session of ${id}`, newSessionState(id));
      context.patchChat(id, { status: chatStatus });
      return storedChat(context.chat(id));
    },
    /** How many tokens were issued, and which services still take one of them. */
    async tokens() {
      const open = [...issued].map(async ([token, service]) =>
        (await answerTo(token, service)) === REFUSALS[service] ? [] : [service],
      );
      return { issued: issued.size, open: (await Promise.all(open)).flat() };
    },
    async [Symbol.asyncDispose]() {
      await environment.teardown();
      await agent[Symbol.asyncDispose]();
    },
  };
}

function storedChat(chat: ChatRecord | null): ChatRecord {
  if (!chat) throw new Error('the chat is not stored');
  return chat;
}

function recordingTokens(
  { relay, egress, hostBridge }: AgentOptions,
  issued: Map<string, EnvironmentService>,
): Pick<AgentOptions, 'relay' | 'egress' | 'hostBridge'> {
  const record = (service: EnvironmentService, token: string) => {
    issued.set(token, service);
    return token;
  };
  return {
    relay() {
      const endpoint = relay();
      return (
        endpoint && {
          host: endpoint.host,
          port: endpoint.port,
          issue: () => record('relay', endpoint.issue()),
          revoke: token => endpoint.revoke(token),
        }
      );
    },
    egress() {
      const endpoint = egress();
      return (
        endpoint && {
          ...endpoint,
          register: (token, settings) => endpoint.register(record('egress', token), settings),
        }
      );
    },
    hostBridge() {
      const endpoint = hostBridge();
      return (
        endpoint && {
          ...endpoint,
          issueSessionToken: key => record('hostBridge', endpoint.issueSessionToken(key)),
        }
      );
    },
  };
}
