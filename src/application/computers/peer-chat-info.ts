/** What is known of one chat of another computer: its entry in the list over there, and its settings. */
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import type { PeerSessionInfo } from '../../domain/computers/peer-session-info.ts';
import type { HostPermissions, SandboxState } from '../../domain/sandbox/sandbox-state.ts';
import type { SkillInfo } from '../../domain/skills/skills.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import { equal } from '../../shared/unknown-values.ts';
import type { AppCore } from '../app/app-core.ts';
import type { PeerChat } from './peers-state.ts';

export class PeerChatInfo {
  readonly #home: AppCore;
  readonly #chat: PeerChat;
  readonly #changed: () => void;
  #session: PeerSessionInfo | null = null;
  /** Only the newest reading counts. */
  #reads = 0;

  constructor(home: AppCore, chat: PeerChat, changed: () => void) {
    this.#home = home;
    this.#chat = chat;
    this.#changed = changed;
  }

  /** Until then nobody knows what a message would be sent with. */
  get isRead(): boolean {
    return this.#session !== null;
  }

  async read(withCatalog = false): Promise<void> {
    const { deviceId, chatId } = this.#chat;
    const own = ++this.#reads;
    const session = await this.#home.ports.remoteControl.sessionInfo(deviceId, chatId, withCatalog);
    if (own !== this.#reads || equal(session, this.#session)) return;
    this.#session = session;
    this.#changed();
  }

  chat(): ChatRecord {
    const { deviceId, chatId } = this.#chat;
    const { chats } = this.#home.store.get().peers.views[deviceId] ?? { chats: [] };
    const listed = chats.find(({ id }) => id === chatId);
    const { settings = DEFAULT_TASK_SETTINGS, cost = 0, tokens } = this.#session ?? {};
    return {
      id: peerChatId(this.#chat),
      title: listed?.title ?? '',
      ...(listed?.titleLabel && { titleLabel: listed.titleLabel }),
      status: listed?.status ?? 'idle',
      createdAt: 0,
      updatedAt: listed?.updatedAt ?? 0,
      pinned: false,
      folder: settings.projectPath ?? settings.folders[0]?.path ?? null,
      settings,
      cost,
      ...(tokens && { tokens }),
      revertedFrom: listed?.revertedFrom ?? null,
    };
  }

  models(): PeerSessionInfo['models'] {
    return this.#session?.models ?? [];
  }

  workFolder(): string {
    return this.#session?.workFolder ?? '';
  }

  sandbox(): SandboxState {
    // Only its kind is looked at.
    return (this.#session?.sandbox ?? { kind: 'idle' }) as SandboxState;
  }

  skills(): readonly SkillInfo[] {
    const skills = this.#session?.skills ?? [];
    return skills.map(skill => ({ ...skill, source: 'user', extraFiles: 0, updatedAt: 0 }));
  }

  permissions(): HostPermissions {
    const none = { screenRecording: 'not-applicable', accessibility: 'not-applicable' } as const;
    return this.#session?.permissions ?? none;
  }

  /** This window's looks and habits, and what a task over there can use. */
  settings() {
    const { agents = [], connectors = [] } = this.#session ?? {};
    const { settings } = this.#home.store.get();
    return {
      ...settings,
      agents: agents.map(agent => ({ ...agent, prompt: '' })),
      connectors: connectors.map(connector => ({ ...connector, auth: 'none' as const })),
      // With what tasks begin over there isn't told.
      defaultTask: DEFAULT_TASK_SETTINGS,
      projects: [],
      chatProjects: {},
      recentFolders: [],
    };
  }
}

/** Under which this window knows the chat, also what the user has begun to write to it. */
export function peerChatId({ deviceId, chatId }: PeerChat): string {
  return `peer:${deviceId}:${chatId}`;
}
