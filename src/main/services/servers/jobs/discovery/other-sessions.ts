/** What other devices of the user's begin and delete on a server that is connected directly. */
import { isListed } from '../../../../../domain/chats/chat-rules.ts';
import { isUntitled } from '../../../../../domain/chats/chat-titles.ts';
import type {
  RemoteProjectEntry,
  ServerSessionEntry,
} from '../../../../../domain/servers/environments.ts';
import type { RemoteConnectionInfo } from '../../../../../domain/servers/remote-connections.ts';
import { serverTaskSettings } from '../../../../../domain/servers/server-tasks.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../../../domain/tasks/task-settings.ts';
import { SCHEDULE_MARKER } from '../../../server-chats/agent-protocol.ts';
import type { RemoteAgentService } from '../../../server-chats/remote-agent-service.ts';
import type { RemoteConnections } from '../../connections/remote-connections.ts';
import type { IsCurrent } from './look.ts';

const PROJECTS_PER_LOOK = 32;
const CHATS_PER_LOOK = 16;
const SESSIONS_PER_PROJECT = 20;
const RECENT_MS = 7 * 24 * 3_600_000;
const DELETED_CHECKS_PER_POLL = 8;
const CHECKED_MAX = 4096;
/** For a chat whose session is missing where it should be listed, and for one that nobody has listed. */
const MISSING_RECHECK_MS = 5 * 60_000;
const UNLISTED_RECHECK_MS = 30 * 60_000;

export interface OtherSessionServices {
  readonly connections: Pick<RemoteConnections, 'projects' | 'models'>;
  readonly agent: Pick<
    RemoteAgentService,
    'attachSession' | 'messages' | 'sessions' | 'dropIfDeleted'
  >;
}

interface Look {
  readonly server: RemoteConnectionInfo;
  readonly isCurrent: IsCurrent;
  /** The sessions of each directory that was listed. */
  readonly listed: Map<string, ReadonlySet<string>>;
  room: number;
}

export class OtherSessions {
  readonly #services: OtherSessionServices;
  readonly #places = new Map<string, number>();
  /** When each chat's session was last asked for by itself, the oldest first. */
  readonly #checked = new Map<string, number>();

  constructor(services: OtherSessionServices) {
    this.#services = services;
  }

  readonly look = async (server: RemoteConnectionInfo, isCurrent: IsCurrent): Promise<void> => {
    const look: Look = { server, isCurrent, listed: new Map(), room: CHATS_PER_LOOK };
    await this.#visitProjects(look).catch(() => {});
    if (isCurrent()) await this.#dropDeleted(look);
  };

  async #visitProjects(look: Look): Promise<void> {
    const { isCurrent } = look;
    const connectionId = look.server.id;
    const projects = await this.#services.connections.projects(connectionId);
    const start = this.#places.get(connectionId) ?? 0;
    const count = Math.min(projects.length, PROJECTS_PER_LOOK);
    for (let step = 0; step < count && look.room > 0 && isCurrent(); step++) {
      const place = (start + step) % projects.length;
      const project = projects[place];
      this.#places.set(connectionId, place + 1);
      // A project that fails must not keep the others out.
      if (project) await this.#visit(look, project).catch(() => {});
    }
  }

  async #visit(look: Look, project: RemoteProjectEntry): Promise<void> {
    const { sessions } = this.#services.agent;
    const { server, isCurrent, listed } = look;
    const connectionId = server.id;
    const { directory } = project;
    const all = await sessions.list(connectionId, directory);
    if (!isCurrent()) return;
    listed.set(directory, new Set(all.map(({ id }) => id)));
    const recent = all
      .filter(({ updatedAt }) => updatedAt >= Date.now() - RECENT_MS)
      .toSorted((a, b) => b.updatedAt - a.updatedAt)
      .slice(0, SESSIONS_PER_PROJECT);
    let settings: TaskSettings | null | undefined;
    for (const session of recent) {
      if (look.room === 0 || !isCurrent()) return;
      const place = { connectionId, directory, environmentId: null, sessionId: session.id };
      const chat = sessions.attached(place);
      if (chat) {
        if (isListed(chat) && hasNews(chat, session)) {
          look.room -= 1;
          await this.#services.agent.messages(chat.id, false).catch(() => {});
        }
        continue;
      }
      if (SCHEDULE_MARKER.test(session.title)) continue;
      settings ??= await this.#settingsIn(server, project);
      if (!settings || !isCurrent()) return;
      const attachment = { observe: false, current: isCurrent };
      const attaching = this.#services.agent.attachSession(settings, session.id, attachment);
      look.room -= await attaching.then(
        () => 1,
        () => 0,
      );
    }
  }

  /** Null without a model. */
  async #settingsIn(
    server: RemoteConnectionInfo,
    { directory }: RemoteProjectEntry,
  ): Promise<TaskSettings | null> {
    const connectionId = server.id;
    const models = await this.#services.connections.models(connectionId, directory).catch(() => []);
    const model = models.find(({ info }) => info?.default) ?? models[0];
    if (!model) return null;
    const settings: TaskSettings = {
      ...DEFAULT_TASK_SETTINGS,
      modelId: `${model.providerId}/${model.modelId}`,
      executionTarget: { kind: 'remote', connectionId, directory },
    };
    return serverTaskSettings(settings, server);
  }

  async #dropDeleted({ server, isCurrent, listed }: Look): Promise<void> {
    const { agent } = this.#services;
    const now = Date.now();
    const due = agent.sessions.attachedTo(server.id).filter(chat => {
      const sessions = listed.get(chat.directory);
      if (sessions?.has(chat.sessionId)) {
        this.#checked.delete(chat.chatId);
        return false;
      }
      const pause = sessions ? MISSING_RECHECK_MS : UNLISTED_RECHECK_MS;
      return now - (this.#checked.get(chat.chatId) ?? 0) >= pause;
    });
    const last = ({ chatId }: { readonly chatId: string }) => this.#checked.get(chatId) ?? 0;
    const next = due.toSorted((a, b) => last(a) - last(b)).slice(0, DELETED_CHECKS_PER_POLL);
    for (const { chatId } of next) {
      if (!isCurrent()) return;
      this.#checked.delete(chatId);
      this.#checked.set(chatId, now);
      if (await agent.dropIfDeleted(chatId).catch(() => false)) this.#checked.delete(chatId);
    }
    for (const chatId of this.#checked.keys()) {
      if (this.#checked.size <= CHECKED_MAX) break;
      this.#checked.delete(chatId);
    }
  }
}

/** Another device has given the session a name, or has written the first message. */
function hasNews(
  chat: Parameters<typeof isUntitled>[0] & { readonly title: string; readonly status: string },
  { title }: ServerSessionEntry,
): boolean {
  if (SCHEDULE_MARKER.test(title)) return false;
  return (
    (isUntitled(chat) && chat.status !== 'idle') || (!isUntitled(title) && title !== chat.title)
  );
}
