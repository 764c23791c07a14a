/** Fills the store when a window opens. The screens may already be in use while it runs. */
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { TranscriptionController } from '../calls/transcription-controller.ts';
import type { PeersController } from '../computers/peers-controller.ts';
import type { ModelLink } from '../models/model-link.ts';
import type { OnboardingController } from '../onboarding/onboarding-controller.ts';
import type { SettingsController } from '../settings/settings-controller.ts';
import type { DraftPlacement } from '../tasks/draft-placement.ts';
import type { AppState } from './app-state.ts';
import type { ControllerDeps } from './controller-deps.ts';
import type { FirstReads, PortEventRouter } from './port-event-router.ts';

export interface StartDeps extends Pick<ControllerDeps, 'ports' | 'store' | 'toasts'> {
  readonly events: PortEventRouter;
  readonly settings: SettingsController;
  readonly draft: DraftPlacement;
  readonly modelLink: ModelLink;
  readonly onboarding: OnboardingController;
  readonly peers: PeersController;
  readonly transcription: TranscriptionController;
  readonly disposed: () => boolean;
}

export async function startApp(deps: StartDeps): Promise<void> {
  const { store, toasts, events, settings, disposed } = deps;
  if (disposed()) return;
  const { defaultTask } = store.get().settings;
  // Events first: what changes while the first reads are on their way is known by them.
  events.subscribe();
  void deps.peers.start();
  await toasts.guarded(settings.reload(), undefined);
  if (disposed()) return;
  // Beside the lists: the first screen waits for both.
  const introduced = deps.onboarding.start();
  const read = await readLists(deps);
  if (disposed()) return;
  store.patch(state => ({
    ...currentStates(deps),
    ...events.initialState(read, state),
    draftSettings: initialDraft(state, defaultTask),
  }));
  events.settled();
  void deps.draft.ensureDraftPlace();
  deps.draft.ensureDraftModel();
  deps.modelLink.started();
  settings.persist();
  await introduced;
  // The first screen has all it needs: only now the calls may cost something.
  void deps.transcription.load();
}

/** A draft that nobody has touched follows the default task. */
function initialDraft({ draftSettings, settings }: AppState, before: TaskSettings) {
  return draftSettings === before ? { ...settings.defaultTask, projectId: null } : draftSettings;
}

/** What the port client always knows, with every event in it. */
function currentStates({ ports }: StartDeps) {
  const { balance, router } = ports.balance.snapshot();
  return {
    auth: ports.auth.state(),
    sandbox: ports.sandbox.state(),
    sandboxToldAt: Date.now(),
    balance,
    router,
  };
}

async function readLists({ ports, toasts }: StartDeps): Promise<FirstReads> {
  const unread = () => null;
  const reads: { readonly [Slice in keyof FirstReads]: Promise<FirstReads[Slice]> } = {
    models: toasts.guarded(ports.catalog.list(), null),
    chats: toasts.guarded(ports.agent.listChats(), null),
    queues: ports.agent.queues().catch(unread),
    scheduledTasks: ports.scheduled.list().catch(unread),
    decisions: ports.decisions.snapshot().catch(unread),
    remoteConnections: ports.remote.list().catch(unread),
    hostPermissions: ports.sandbox.hostPermissions().catch(unread),
  };
  const read = await Promise.all(Object.values(reads));
  // Each answer under the name of its read, which no type of `fromEntries` can tell.
  return Object.fromEntries(Object.keys(reads).map((slice, at) => [slice, read[at]])) as FirstReads;
}
