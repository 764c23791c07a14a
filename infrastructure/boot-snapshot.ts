/**
 * What a web client showed last, kept in the browser: a reload shows it at once while the
 * application confirms it. Messages, questions and the state of screens are never kept.
 */
import type { AppCore } from '../src/application/app/app-core.ts';
import type { AppState } from '../src/application/app/app-state.ts';
import type { KnownStates } from '../src/application/ports/create-ports.ts';
import { LEGACY_DEFAULT_MODEL_ID } from '../src/domain/tasks/task-settings.ts';
import { isRecord } from '../src/shared/unknown-values.ts';

export const BOOT_SNAPSHOT_KEY = 'tarn.boot.v1';
const BOOT_SNAPSHOT_SCHEMA = 4;
export const BOOT_SNAPSHOT_MAX_AGE_MS = 14 * 24 * 60 * 60 * 1000;
export const BOOT_SNAPSHOT_DELAY_MS = 1500;
const BOOT_SNAPSHOT_CHATS = 300;

const KEPT_RECORDS = ['draftSettings', 'sandbox', 'hostPermissions', 'settings'] as const;
const KEPT_LISTS = ['chats', 'models', 'remoteConnections', 'scheduledTasks'] as const;

type KeptState = Pick<
  AppState,
  'auth' | 'router' | 'balance' | (typeof KEPT_RECORDS)[number] | (typeof KEPT_LISTS)[number]
>;

export interface BootSnapshot {
  readonly schema: number;
  /** Whose it is, in the words of the host that serves the page. */
  readonly scope: string;
  readonly savedAt: number;
  readonly ports: KnownStates;
  readonly state: KeptState;
  readonly peers?: AppState['peers']['state'];
}

/** One that can't be used any more is removed. */
export function loadBootSnapshot(now: number, scope: string | undefined): BootSnapshot | null {
  const stored = scope === undefined ? undefined : storedValue();
  if (stored === null) return null;
  if (scope !== undefined && isUsable(stored, now, scope)) return stored;
  clearBootSnapshot();
  return null;
}

/** Null while there is nothing worth keeping. */
export function makeBootSnapshot(
  state: AppState,
  now: number,
  scope: string | undefined,
): BootSnapshot | null {
  const { auth, router, balance, sandbox } = state;
  if (scope === undefined || auth.kind !== 'signed-in' || !balance) return null;
  const { models, settings, remoteConnections, hostPermissions, draftSettings } = state;
  return {
    schema: BOOT_SNAPSHOT_SCHEMA,
    scope,
    savedAt: now,
    ports: { auth, balance: { balance, router, fetchedAt: null }, sandbox },
    state: {
      auth,
      router,
      balance,
      models,
      chats: state.chats.slice(0, BOOT_SNAPSHOT_CHATS),
      settings,
      remoteConnections,
      scheduledTasks: state.scheduledTasks.map(withoutPrompt),
      sandbox,
      hostPermissions,
      draftSettings,
    },
    peers: state.peers.state,
  };
}

export function applyBootSnapshot(initial: AppState, { state, peers }: BootSnapshot): AppState {
  return {
    ...initial,
    ...state,
    settings: { ...initial.settings, ...state.settings },
    peers: peers ? { ...initial.peers, state: peers } : initial.peers,
  };
}

/** Keeps the stored snapshot current until the returned function is called. */
export function persistBootSnapshot(
  { store }: Pick<AppCore, 'store'>,
  scope: string | undefined,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const unsubscribe = store.subscribe(() => {
    if (store.get().auth.kind !== 'signed-in') write();
    else timer ??= setTimeout(write, BOOT_SNAPSHOT_DELAY_MS);
  });
  const writeWaiting = () => {
    if (timer !== undefined) write();
  };
  addEventListener('pagehide', writeWaiting);
  write();
  return () => {
    unsubscribe();
    cancelWrite();
    removeEventListener('pagehide', writeWaiting);
  };

  function write(): void {
    cancelWrite();
    const state = store.get();
    const snapshot = makeBootSnapshot(state, Date.now(), scope);
    if (snapshot)
      withStorage(storage => storage.setItem(BOOT_SNAPSHOT_KEY, JSON.stringify(snapshot)));
    else if (state.auth.kind !== 'signed-in') clearBootSnapshot();
  }

  function cancelWrite(): void {
    clearTimeout(timer);
    timer = undefined;
  }
}

export function clearBootSnapshot(): void {
  withStorage(storage => storage.removeItem(BOOT_SNAPSHOT_KEY));
}

/** Null when nothing is stored, or nothing that can be read. */
function storedValue(): unknown {
  return withStorage(storage => JSON.parse(storage.getItem(BOOT_SNAPSHOT_KEY) ?? 'null')) ?? null;
}

/** A browser may refuse its storage, or have no room left: the page then starts without. */
function withStorage<Value>(use: (storage: Storage) => Value): Value | undefined {
  try {
    return use(localStorage);
  } catch {
    return undefined;
  }
}

function isUsable(stored: unknown, now: number, scope: string): stored is BootSnapshot {
  if (!isRecord(stored) || stored.scope !== scope) return false;
  const { savedAt, ports, state } = stored;
  if (typeof savedAt !== 'number' || savedAt > now) return false;
  if (now - savedAt >= BOOT_SNAPSHOT_MAX_AGE_MS) return false;
  return (
    isRecord(ports) &&
    isRecord(state) &&
    isSignedIn(ports.auth) &&
    isSignedIn(state.auth) &&
    KEPT_LISTS.every(key => Array.isArray(state[key])) &&
    KEPT_RECORDS.every(key => isRecord(state[key])) &&
    isKnownSchema(stored.schema, state.settings)
  );
}

/** In the schema before this one a certain default model could stand for the automatic choice. */
function isKnownSchema(schema: unknown, settings: unknown): boolean {
  if (schema === BOOT_SNAPSHOT_SCHEMA) return true;
  if (schema !== BOOT_SNAPSHOT_SCHEMA - 1 || !isRecord(settings)) return false;
  const { defaultTask } = settings;
  return isRecord(defaultTask) && defaultTask.modelId !== LEGACY_DEFAULT_MODEL_ID;
}

function isSignedIn(auth: unknown): boolean {
  return isRecord(auth) && auth.kind === 'signed-in';
}

/** What the user wrote for a task to do stays out of the browser's storage. */
function withoutPrompt<Task>(task: Task): Task {
  return { ...task, prompt: '' };
}
