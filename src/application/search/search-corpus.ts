/** Everything that the search dialog can find without asking the host. */
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { isListed } from '../../domain/chats/chat-rules.ts';
import { isUntitled } from '../../domain/chats/chat-titles.ts';
import type { Decision } from '../../domain/decisions/decisions.ts';
import { lastSegment } from '../../domain/files/file-names.ts';
import type { ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';
import type { MessageSearchHit } from '../../domain/search/message-search.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import type { AppState } from '../app/app-state.ts';
import { askingChatText, decisionLabel } from '../decisions/decision-texts.ts';
import { pendingDecisions } from '../decisions/inbox-order.ts';
import { deriveProjects, type ProjectEntry } from '../projects/derive-projects.ts';
import { serverDisplayName, serverKind } from '../servers/server-names.ts';
import { chatTitleText } from '../texts/title-texts.ts';
import type { Translator } from '../texts/translator.ts';

const SCHEDULED_DETAIL_MAX = 120;

export const SEARCH_KINDS = ['chat', 'project', 'scheduled', 'decision'] as const;
export type SearchKind = (typeof SEARCH_KINDS)[number];

export type SearchTarget =
  | { readonly kind: 'chat'; readonly chatId: string; readonly messageId?: string }
  | { readonly kind: 'project'; readonly path: string }
  | { readonly kind: 'scheduled'; readonly id: string }
  | { readonly kind: 'decision'; readonly id: string };

/** Where something is, when that isn't this computer. */
export interface SearchPlace {
  readonly id: string;
  readonly name: string;
  readonly icon: 'cloud' | 'server';
}

export interface SearchEntry {
  readonly id: string;
  readonly kind: SearchKind;
  /** As the screens show it. */
  readonly title: string;
  /** The titles under which it is found. */
  readonly names: readonly string[];
  /** What finds it when no title does. */
  readonly body: string;
  readonly detail: string;
  readonly place: SearchPlace | null;
  readonly updatedAt: number;
  readonly target: SearchTarget;
}

export interface SearchCorpus {
  readonly entries: readonly SearchEntry[];
  readonly messageHits: readonly MessageSearchHit[];
}

type Searched = Pick<
  AppState,
  'chats' | 'settings' | 'scheduledTasks' | 'decisions' | 'decisionsHeld' | 'remoteConnections'
>;

export function searchEntries(t: Translator, state: Searched): readonly SearchEntry[] {
  const { settings } = state;
  const places = placesOf(t, state.remoteConnections);
  const chats = state.chats.filter(isListed);
  return [
    ...chats.map(chat => chatEntry(t, chat, places)),
    ...deriveProjects(chats, settings.projects, settings.chatProjects).map(project =>
      projectEntry(project, places),
    ),
    ...state.scheduledTasks.map(scheduledEntry),
    ...pendingDecisions(state).map(decision => decisionEntry(t, decision, places)),
  ];
}

type Places = ReadonlyMap<string, SearchPlace>;

function placesOf(t: Translator, connections: readonly RemoteConnectionInfo[]): Places {
  return new Map(
    connections.map(connection => {
      const { id } = connection;
      return [id, { id, name: serverDisplayName(t, connection), icon: serverKind(connection) }];
    }),
  );
}

function chatEntry(t: Translator, chat: ChatRecord, places: Places): SearchEntry {
  const title = chatTitleText(t, chat);
  const folder = chat.folder ?? '';
  return {
    id: `chat:${chat.id}`,
    kind: 'chat',
    title,
    // "New task" is no title: it would find all that have none.
    names: isUntitled(chat) ? [] : [...new Set([chat.title, title])],
    body: folder,
    detail: lastSegment(folder),
    place: placeIn(places, chat.settings.executionTarget),
    updatedAt: chat.updatedAt,
    target: { kind: 'chat', chatId: chat.id },
  };
}

function projectEntry(project: ProjectEntry, places: Places): SearchEntry {
  const { path, name, named, folders = [], remote, updatedAt } = project;
  const paths = named ? folders.map(folder => folder.path).join(' · ') : path;
  return {
    id: `project:${path}`,
    kind: 'project',
    title: name,
    names: [name],
    body: path,
    detail: remote ? '' : paths,
    place: remote ? serverPlace(places, remote.connectionId) : null,
    updatedAt,
    target: { kind: 'project', path },
  };
}

function scheduledEntry({ id, name, prompt, updatedAt }: ScheduledTask): SearchEntry {
  return {
    id: `scheduled:${id}`,
    kind: 'scheduled',
    title: name,
    names: [name],
    body: prompt,
    detail: prompt.replaceAll(/\s+/g, ' ').slice(0, SCHEDULED_DETAIL_MAX),
    place: null,
    updatedAt,
    target: { kind: 'scheduled', id },
  };
}

function decisionEntry(t: Translator, decision: Decision, places: Places): SearchEntry {
  const { id, askedAt } = decision;
  const title = decisionLabel(t, decision);
  const chatTitle = askingChatText(t, decision);
  return {
    id: `decision:${id}`,
    kind: 'decision',
    title,
    names: [title],
    body: chatTitle,
    detail: chatTitle,
    place: placeIn(places, decision.executionTarget),
    updatedAt: askedAt,
    target: { kind: 'decision', id },
  };
}

function placeIn(places: Places, target: Decision['executionTarget']): SearchPlace | null {
  return target?.kind === 'remote' ? serverPlace(places, target.connectionId) : null;
}

/** What runs on a server that was taken away is still not on this computer. */
function serverPlace(places: Places, id: string): SearchPlace {
  return places.get(id) ?? { id, name: id, icon: 'server' };
}
