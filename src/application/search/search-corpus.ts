/** Everything that the search dialog can find without asking the host. */

import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { isListed } from '../../domain/chats/chat-rules.ts';
import { isUntitled } from '../../domain/chats/chat-titles.ts';
import { type PeerComputer, peerComputers } from '../../domain/computers/peers.ts';
import type { Decision } from '../../domain/decisions/decisions.ts';
import { lastSegment } from '../../domain/files/file-names.ts';
import type { ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';
import type { MessageSearchHit } from '../../domain/search/message-search.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import type { RemoteJobView } from '../../domain/servers/server-jobs.ts';
import type { AppState } from '../app/app-state.ts';
import { EMPTY_PEER_SOURCE, peerJobs, peerTaskKey, peerTasks } from '../computers/peer-source.ts';
import { askingChatText, decisionLabel } from '../decisions/decision-texts.ts';
import { pendingDecisions } from '../decisions/inbox-order.ts';
import { deriveProjects, type ProjectEntry } from '../projects/derive-projects.ts';
import { serverJobKey, tasksWithoutJob } from '../schedules/server-jobs.ts';
import { serverDisplayName, serverKind } from '../servers/server-names.ts';
import { platformIcon } from '../texts/names.ts';
import { chatTitleText } from '../texts/title-texts.ts';
import type { Translator } from '../texts/translator.ts';

const SCHEDULED_DETAIL_MAX = 120;

export const SEARCH_KINDS = ['chat', 'project', 'scheduled', 'decision'] as const;
export type SearchKind = (typeof SEARCH_KINDS)[number];

export type SearchTarget =
  | { readonly kind: 'chat'; readonly chatId: string; readonly messageId?: string }
  | { readonly kind: 'peer-chat'; readonly deviceId: string; readonly chatId: string }
  | { readonly kind: 'project'; readonly path: string }
  | { readonly kind: 'scheduled'; readonly id: string }
  | { readonly kind: 'decision'; readonly id: string };

/** Where something is, when that isn't this computer. */
interface SearchPlace {
  readonly id: string;
  readonly name: string;
  /** Says what kind of place it is. */
  readonly title: string;
  readonly icon: 'cloud' | 'server' | ReturnType<typeof platformIcon>;
}

/** In a chat of this computer, or of another one. */
export interface FoundMessage extends MessageSearchHit {
  readonly deviceId?: string;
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
  readonly messageHits: readonly FoundMessage[];
}

type Searched = Pick<
  AppState,
  | 'chats'
  | 'settings'
  | 'scheduledTasks'
  | 'serverJobs'
  | 'decisions'
  | 'decisionsHeld'
  | 'remoteConnections'
  | 'peers'
  | 'sources'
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
    ...scheduledEntries(state, places),
    ...pendingDecisions(state).map(decision => decisionEntry(t, decision, places)),
    ...peerComputers(state.peers.state.devices, state.peers.views).flatMap(computer =>
      peerEntries(t, computer, state.sources[computer.device.id]),
    ),
  ];
}

export function entryIdOf({ deviceId, chatId }: Pick<FoundMessage, 'deviceId' | 'chatId'>): string {
  return deviceId === undefined ? `chat:${chatId}` : `peer:${deviceId}:${chatId}`;
}

type Places = ReadonlyMap<string, SearchPlace>;

function placesOf(t: Translator, connections: readonly RemoteConnectionInfo[]): Places {
  return new Map(
    connections.map(connection => {
      const { id } = connection;
      const name = serverDisplayName(t, connection);
      return [id, serverAt(t, id, name, serverKind(connection))];
    }),
  );
}

function serverAt(t: Translator, id: string, name: string, icon: 'cloud' | 'server'): SearchPlace {
  return { id, name, icon, title: t('project.home.onServer', { name }) };
}

/** What another computer has told of its chats, decisions and scheduled tasks. */
function peerEntries(
  t: Translator,
  { device, chats, decisions }: PeerComputer,
  source = EMPTY_PEER_SOURCE,
): readonly SearchEntry[] {
  const { id: deviceId, name, platform } = device;
  const place: SearchPlace = {
    id: `computer:${deviceId}`,
    name,
    icon: platformIcon(platform),
    title: t('peers.onComputer', { name }),
  };
  return [
    ...chats.map((chat): SearchEntry => {
      const title = chatTitleText(t, chat);
      return {
        id: entryIdOf({ deviceId, chatId: chat.id }),
        kind: 'chat',
        title,
        names: isUntitled(chat) ? [] : [...new Set([chat.title, title])],
        body: chat.project ?? '',
        detail: [chat.project, chat.server].filter(Boolean).join(' · '),
        place,
        updatedAt: chat.updatedAt,
        target: { kind: 'peer-chat', deviceId, chatId: chat.id },
      };
    }),
    ...peerTasks(source).map(task =>
      scheduledEntry({ ...task, id: peerTaskKey(deviceId, task.id) }, place),
    ),
    ...peerJobs(source).map(({ connectionId, job }) => {
      const key = serverJobKey(connectionId, job.id);
      return jobEntry(peerTaskKey(deviceId, key), job, place);
    }),
    ...decisions.map(
      ({ partId, chatId, chatTitle, summary, askedAt }): SearchEntry => ({
        id: `decision:${deviceId}:${partId}`,
        kind: 'decision',
        title: summary,
        names: [summary],
        body: chatTitle,
        detail: chatTitle,
        place,
        updatedAt: askedAt,
        target: { kind: 'peer-chat', deviceId, chatId },
      }),
    ),
  ];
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

/** Those of this computer, and what its servers start by themselves. */
function scheduledEntries(
  { scheduledTasks, serverJobs }: Pick<Searched, 'scheduledTasks' | 'serverJobs'>,
  places: Places,
): readonly SearchEntry[] {
  const jobsOf = [...places.keys()].map(id => [id, serverJobs[id]?.jobs ?? []] as const);
  const tasks = tasksWithoutJob(
    scheduledTasks,
    jobsOf.flatMap(([, jobs]) => jobs),
  );
  return [
    ...tasks.map(task => scheduledEntry(task)),
    ...jobsOf.flatMap(([id, jobs]) =>
      jobs.map(job => jobEntry(serverJobKey(id, job.id), job, serverPlace(places, id))),
    ),
  ];
}

/** The list of a server's jobs tells only their names. */
function jobEntry(id: string, job: RemoteJobView, place: SearchPlace): SearchEntry {
  const { name, nextRunAt } = job;
  return scheduledEntry({ id, name, prompt: '', updatedAt: nextRunAt ?? 0 }, place);
}

function scheduledEntry(
  task: Pick<ScheduledTask, 'id' | 'name' | 'prompt' | 'updatedAt'>,
  place: SearchPlace | null = null,
): SearchEntry {
  const { id, name, prompt, updatedAt } = task;
  return {
    id: `scheduled:${id}`,
    kind: 'scheduled',
    title: name,
    names: [name],
    body: prompt,
    detail: prompt.replaceAll(/\s+/g, ' ').slice(0, SCHEDULED_DETAIL_MAX),
    place,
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
  return places.get(id) ?? { id, name: id, icon: 'server', title: id };
}
