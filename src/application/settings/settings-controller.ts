/**
 * Saves what the user changes in the settings, shortly after the last change. Every save says on
 * what it is based, so that several windows can change the same document.
 */
import { customAgentKey } from '../../domain/agent/agents.ts';
import { portErrorCode, portErrorMessage, VerdalError } from '../../domain/ports/port-errors.ts';
import {
  type AgentProfile,
  APP_LIST_LIMITS,
  type SettingsDocument,
} from '../../domain/settings/settings-document.ts';
import { mergeSettings } from '../../domain/settings/settings-merge.ts';
import { withIsolation } from '../../domain/tasks/task-defaults.ts';
import type { Isolation } from '../../domain/tasks/task-settings.ts';
import { equal } from '../../shared/unknown-values.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { stepDetailsMode, type WindowSettings } from '../app/default-settings.ts';
import { confirmHostAccessCompat } from './confirm-host-access.ts';

const SETTINGS_SAVE_DELAY_MS = 300;
const FAVOURITE_MODELS_MAX = APP_LIST_LIMITS.favouriteModels;

export type SettingsDeps = Pick<ControllerDeps, 'store' | 'ports' | 'toasts'>;

export class SettingsController {
  readonly #core: SettingsDeps;
  /** What the main process is known to hold; at first what the window began with. */
  #confirmed: WindowSettings;
  /** What it will hold once it has taken what was sent: what differs here is not sent yet. */
  #expected: WindowSettings;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Every save so far, one after another; never fails. */
  #saves: Promise<void> = Promise.resolve();
  #newestSave: Promise<void> | null = null;
  /** Grows with everything learned from the main process: an answer asked for earlier is older. */
  #received = 0;
  #reloads = 0;
  #stopWatching: (() => void) | undefined;
  /** While the controller itself writes into the store: that is nothing to save. */
  #restoring = false;
  /** The confirmation that lets the next save take the default task out of its isolation. */
  #hostSelection: string | undefined;
  #disposed = false;

  constructor(core: SettingsDeps) {
    this.#core = core;
    this.#confirmed = this.#settings;
    this.#expected = this.#confirmed;
  }

  /** Begins to save, also what the user has changed while the window started. */
  persist(): void {
    if (this.#disposed || this.#stopWatching) return;
    this.#stopWatching = this.#core.store.select(
      state => state.settings,
      () => {
        if (!this.#restoring) this.#saveSoon();
      },
    );
    if (!equal(this.#settings, this.#confirmed)) this.#saveSoon();
  }

  patchSettings(change: Partial<WindowSettings>): void {
    this.#core.store.patch(({ settings }) => ({ settings: { ...settings, ...change } }));
  }

  /** Saves now what would be saved soon, and waits for it. */
  flushSettings({ throwOnError = false } = {}): Promise<void> {
    if (throwOnError && this.#disposed) return Promise.reject(cancelled());
    if (this.#timer !== undefined) {
      this.#stopTimer();
      this.#queueSave(() => this.#send());
    }
    return throwOnError ? (this.#newestSave ?? Promise.resolve()) : this.#saves;
  }

  /** For a page that is about to go: it can't wait for the answer to an earlier save. */
  sendUnsaved(): void {
    if (this.#disposed || equal(this.#settings, this.#expected)) return;
    this.#stopTimer();
    const sent = this.#send(this.#expected);
    // Its outcome is looked at in its turn, which may be later than it fails.
    sent.catch(() => {});
    this.#queueSave(() => sent);
  }

  /** Takes over what the main process holds. */
  async reload(): Promise<void> {
    if (this.#disposed) return;
    const reload = ++this.#reloads;
    const received = this.#received;
    const isCurrent = () =>
      !this.#disposed && reload === this.#reloads && received === this.#received;
    try {
      const loaded = await this.#core.ports.settings.load();
      if (isCurrent() && loaded) this.adopt(loaded);
    } catch (error) {
      if (isCurrent()) throw error;
    }
  }

  /** Takes over settings that were saved elsewhere; what is changed here and not yet saved stays. */
  adopt(told: SettingsDocument): void {
    if (this.#disposed) return;
    const before = this.#expected;
    const confirmed = { ...this.#confirmed, ...told };
    const expected = mergeSettings(confirmed, before, this.#confirmed, true);
    this.#received++;
    this.#confirmed = confirmed;
    this.#expected = expected;
    this.#restore(shown => mergeSettings(expected, shown, before, true));
  }

  setTheme(theme: WindowSettings['theme']): void {
    this.patchSettings({ theme });
  }

  toggleFavourite(modelId: string): void {
    const { favouriteModels } = this.#settings;
    if (favouriteModels.includes(modelId)) {
      this.patchSettings({ favouriteModels: favouriteModels.filter(id => id !== modelId) });
    } else if (favouriteModels.length >= FAVOURITE_MODELS_MAX) {
      const count = FAVOURITE_MODELS_MAX;
      this.#core.toasts.toastKey('model.favouritesLimit', 'error', { count });
    } else {
      this.patchSettings({ favouriteModels: [...favouriteModels, modelId] });
    }
  }

  /** An agent that is known keeps its place. */
  saveAgent(agent: AgentProfile): void {
    const { agents } = this.#settings;
    const isKnown = agents.some(({ id }) => id === agent.id);
    this.patchSettings({
      agents: isKnown
        ? agents.map(known => (known.id === agent.id ? agent : known))
        : [...agents, agent],
    });
  }

  removeAgent(id: string): void {
    this.patchSettings({ agents: this.#settings.agents.filter(agent => agent.id !== id) });
    this.#core.store.patch(({ draftSettings }) => {
      const { agent, ...others } = draftSettings;
      return agent === customAgentKey(id) ? { draftSettings: others } : {};
    });
  }

  /** Without isolation only once the user has confirmed it. Answers whether it was saved. */
  async setDefaultIsolation(isolation: Isolation): Promise<boolean> {
    const { toasts, ports } = this.#core;
    if (this.#disposed) return false;
    if (this.#settings.defaultTask.isolation === isolation) return true;
    let hostSelection: string | undefined;
    if (isolation === 'none') {
      const selection = crypto.randomUUID();
      const confirmation = await toasts.guarded(
        confirmHostAccessCompat(ports.sandbox, `defaults:${selection}`),
        false,
      );
      if (!confirmation || this.#disposed) return false;
      if (confirmation === 'scoped') hostSelection = selection;
    }
    this.#hostSelection = hostSelection;
    this.patchSettings({ defaultTask: withIsolation(this.#settings.defaultTask, isolation) });
    const saved = this.flushSettings({ throwOnError: true }).then(() => true);
    return toasts.guarded(saved, false);
  }

  /** A change that still waits is not saved; a save that runs comes to its end. */
  dispose(): void {
    this.#disposed = true;
    this.#stopWatching?.();
    this.#stopTimer();
  }

  get #settings(): WindowSettings {
    return this.#core.store.get().settings;
  }

  #queueSave(send: () => Promise<void>): void {
    const save = this.#saves.then(send);
    this.#newestSave = save;
    this.#saves = save
      .catch(() => {})
      .then(() => {
        if (this.#newestSave === save) this.#newestSave = null;
      });
  }

  async #send(baseline = this.#confirmed): Promise<void> {
    if (this.#disposed) throw cancelled();
    const document = this.#settings;
    const received = this.#received;
    const hostSelection =
      document.defaultTask.isolation === 'none' ? this.#hostSelection : undefined;
    this.#hostSelection = undefined;
    this.#expected = document;
    try {
      await this.#core.ports.settings.save(document, baseline, hostSelection);
    } catch (error) {
      if (this.#disposed) throw cancelled();
      await this.#takeBack(error);
      throw error;
    }
    if (this.#disposed) throw cancelled();
    const isOvertaken = received !== this.#received;
    this.#received++;
    this.#confirmed = this.#expected;
    // The main process may have taken a value otherwise, and have told so before this answer.
    if (isOvertaken) await this.reload().catch(() => {});
  }

  /** What could not be saved is no longer shown; what the user changed since then is. */
  async #takeBack(error: unknown): Promise<void> {
    const isConflict = portErrorCode(error) === 'settings-conflict';
    if (isConflict) await this.reload().catch(() => {});
    const failed = this.#expected;
    this.#expected = this.#confirmed;
    this.#restore(shown => mergeSettings(this.#confirmed, shown, failed, true));
    const { toasts } = this.#core;
    if (isConflict) toasts.toastKey('settings.conflict', 'error');
    else toasts.toastKey('settings.saveFailed', 'error', { error: portErrorMessage(error) });
  }

  #restore(change: (shown: WindowSettings) => WindowSettings): void {
    this.#restoring = true;
    try {
      this.#core.store.patch(({ settings: shown }) => {
        const changed = change(shown);
        const settings = { ...changed, stepDetails: stepDetailsMode(changed.stepDetails) };
        // Every window is told of every save: most of the time it brings nothing to draw.
        return equal(settings, shown) ? {} : { settings };
      });
    } finally {
      this.#restoring = false;
    }
  }

  #saveSoon(): void {
    this.#stopTimer();
    this.#timer = setTimeout(() => void this.flushSettings(), SETTINGS_SAVE_DELAY_MS);
  }

  #stopTimer(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}

function cancelled(): VerdalError {
  return new VerdalError('operation-cancelled');
}
