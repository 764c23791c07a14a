/** Makes the port client of a window, over whatever road leads to the computer that it shows. */
import type { AuthState } from '../../domain/account/auth-state.ts';
import type { BalanceSnapshot } from '../../domain/account/router-records.ts';
import type { StreamEvent } from '../../domain/ports/port-events.ts';
import type { SandboxState } from '../../domain/sandbox/sandbox-state.ts';
import type { PortsApi } from '../../shared/ports-api.ts';
import type { AppPorts } from './app-ports.ts';
import { type FilePickers, filesPort, workspacePort } from './files-ports.ts';
import { type HostPorts, hostPorts } from './host-ports.ts';
import { PortStreams, streamOf } from './port-streams.ts';
import { resyncPorts } from './resync-ports.ts';
import { settingsPort } from './settings-port.ts';
import { readUpdateState, updatesPort } from './updates-port.ts';

/** What a window has to know of its computer before it can show anything. */
export interface KnownStates {
  readonly auth: AuthState;
  readonly balance: BalanceSnapshot;
  readonly sandbox: SandboxState;
}

export interface PortsOptions extends FilePickers {
  /** Remembered from the page's last start: nothing is waited for. */
  readonly initial?: KnownStates;
  /** Registers what has to happen each time a lost connection is back. */
  readonly resumed?: (resync: () => void) => void;
}

/** Fails when the computer doesn't tell what the window has to know. */
export async function createPorts(raw: PortsApi, options: PortsOptions = {}): Promise<AppPorts> {
  const host = hostPorts(raw);
  const streams = new PortStreams();
  // The main process emits nothing but stream events: its side is checked against the same type.
  const unsubscribe = raw.onEvent(event => streams.route(event as StreamEvent));
  const reads = {
    auth: host.auth.state(),
    balance: host.balance.snapshot(),
    sandbox: host.sandbox.state(),
  };
  void learnUpdateState(host, streams);
  const known = options.initial ?? (await firstStates(reads, unsubscribe));
  if (options.initial) {
    void tellFirst(streams, 'auth', reads.auth, state => streams.auth.tell(state));
    void tellFirst(streams, 'balance', reads.balance, state => streams.balance.tell(state));
    void tellFirst(streams, 'sandbox', reads.sandbox, state => streams.sandbox.tell(state));
  }
  const followedDevices = new Set<string>();
  options.resumed?.(resyncPorts(host, streams, followedDevices));

  return {
    auth: {
      ...host.auth,
      ...streamOf(streams.auth),
      state: () => streams.auth.latest ?? known.auth,
      async signIn(routerUrl) {
        await host.auth.signIn(routerUrl);
      },
      async signOut() {
        await host.auth.signOut();
      },
    },
    catalog: {
      ...host.catalog,
      ...streamOf(streams.catalog),
      async refresh() {
        await host.catalog.refresh();
      },
    },
    balance: {
      ...streamOf(streams.balance),
      snapshot: () => streams.balance.latest ?? known.balance,
      async refresh() {
        await host.balance.refresh();
      },
    },
    agent: {
      ...host.agent,
      ...streamOf(streams.agent),
      messages(chatId, ...newest) {
        streams.chats.messagesRead(chatId);
        return host.agent.messages(chatId, ...newest);
      },
      /** Its messages come as events from the first one on, and nobody reads them. */
      startChat(settings, text, attachments, chatId) {
        streams.chats.messagesRead(chatId);
        return host.agent.startChat(settings, text, attachments, chatId);
      },
      async queues() {
        const queues = await host.agent.queues();
        for (const chatId of Object.keys(queues ?? {})) streams.chats.withQueue.add(chatId);
        return queues;
      },
    },
    sandbox: {
      ...host.sandbox,
      ...streamOf(streams.sandbox),
      state: () => streams.sandbox.latest ?? known.sandbox,
    },
    settings: settingsPort(host.settings),
    files: filesPort(host, raw.sandbox, options),
    workspace: workspacePort(host),
    memory: host.memory,
    updates: updatesPort(host.update, streams),
    remoteControl: {
      ...host.remoteControl,
      ...streamOf(streams.remoteControl),
      portEvents(deviceId, on) {
        if (on) followedDevices.add(deviceId);
        else followedDevices.delete(deviceId);
        return host.remoteControl.portEvents(deviceId, on);
      },
    },
    transcription: {
      ...host.transcription,
      ...streamOf(streams.transcription),
      startRecording: (source, kind) =>
        kind === undefined
          ? host.transcription.startRecording(source)
          : host.transcription.startRecording(source, kind),
      summarize: (callId, choice) =>
        choice
          ? host.transcription.summarize(callId, choice)
          : host.transcription.summarize(callId),
    },
    usage: host.usage,
    folders: host.folders,
    terminals: { ...host.terminal, ...streamOf(streams.terminals) },
    servers: { ...host.servers, ...streamOf(streams.servers) },
    browserLinks: streamOf(streams.browserLinks),
    agentTabs: { ...host.agentBrowser, ...streamOf(streams.agentTabs) },
    scheduled: { ...host.scheduled, ...streamOf(streams.scheduled) },
    skills: { ...host.skills, importSkills: host.skills.import },
    notify: streamOf(streams.notify),
    decisions: { ...host.decisions, ...streamOf(streams.decisions) },
    onboarding: host.onboarding,
    remote: { ...host.remote, ...streamOf(streams.remote) },
  };
}

type FirstReads = { readonly [Name in keyof KnownStates]: Promise<KnownStates[Name]> };

async function firstStates(reads: FirstReads, unsubscribe: () => void): Promise<KnownStates> {
  try {
    const [auth, balance, sandbox] = await Promise.all([reads.auth, reads.balance, reads.sandbox]);
    return { auth, balance, sandbox };
  } catch (error) {
    unsubscribe();
    throw error;
  }
}

/** Takes the place of what was remembered, unless an event already has. */
async function tellFirst<State>(
  streams: PortStreams,
  name: keyof KnownStates,
  read: Promise<State>,
  tell: (state: State) => void,
): Promise<void> {
  try {
    const state = await read;
    if (streams.countOf(name) === 0) tell(state);
  } catch {
    console.warn(`tarn: the first ${name} snapshot did not come`);
  }
}

/** A window does without it until the next event or check. */
async function learnUpdateState(host: HostPorts, streams: PortStreams): Promise<void> {
  const state = await readUpdateState(host.update).catch(() => null);
  if (state && streams.countOf('update') === 0) streams.tellUpdate(state);
}
