import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SettingsDocument } from '../../domain/settings/settings-document.ts';
import { mergeSettings } from '../../domain/settings/settings-merge.ts';
import { INITIAL_APP_STATE } from '../app/app-state.ts';
import { AppStore } from '../app/app-store.ts';
import { Toasts } from '../app/toasts.ts';
import { SettingsController, type SettingsDeps } from './settings-controller.ts';

const ROUNDS = 1000;
const LATENCY_MS = 150;
/** Some values are not stored as they were sent. */
const NEVER_TAKEN = 'system';
const THEMES = ['light', 'dark', NEVER_TAKEN] as const;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('windows that change the same settings all show what is stored, whatever comes first', async () => {
  for (let round = 1; round <= ROUNDS; round++) {
    const below = randomNumbers(round);
    const host = new Host(below);
    const windows = [host.openWindow(), host.openWindow()];
    for (let change = 0; change < 8; change++) {
      const settings = windows[below(windows.length)]?.settings;
      const language = `language ${below(3)}`;
      const theme = THEMES[below(THEMES.length)];
      const act = () => settings?.patchSettings(below(2) ? { language } : { theme });
      setTimeout(act, below(900));
      setTimeout(() => void settings?.flushSettings(), below(900));
    }
    await vi.runAllTimersAsync();
    for (const { store } of windows) {
      expect(store.get().settings, `round ${round}`).toEqual(host.stored);
    }
  }
});

/** Stores as the main process does. Its words reach each window late, but in their order. */
class Host {
  stored: SettingsDocument = { ...INITIAL_APP_STATE.settings, theme: 'light' };
  readonly #below: (limit: number) => number;
  readonly #tell: ((settings: SettingsDocument) => void)[] = [];

  constructor(below: (limit: number) => number) {
    this.#below = below;
  }

  openWindow() {
    const store = new AppStore(INITIAL_APP_STATE);
    let lastWord = 0;
    const later = (say: () => void) => {
      lastWord = Math.max(lastWord, Date.now() + this.#below(LATENCY_MS));
      setTimeout(say, lastWord - Date.now());
    };
    const call = <Answer>(act: () => Answer) =>
      new Promise<Answer>((resolve, reject) => {
        const answer = () => {
          try {
            const result = act();
            later(() => resolve(result));
          } catch (error) {
            later(() => reject(error));
          }
        };
        setTimeout(answer, this.#below(LATENCY_MS));
      });
    const port = {
      load: () => call(() => this.stored),
      save: (document: SettingsDocument, baseline: SettingsDocument) =>
        call(() => this.#save(document, baseline)),
    };
    const ports = { settings: port } as unknown as SettingsDeps['ports'];
    const settings = new SettingsController({ store, ports, toasts: new Toasts(store) });
    this.#tell.push(told => later(() => settings.adopt(told)));
    void settings.reload().then(() => settings.persist());
    return { store, settings };
  }

  #save(document: SettingsDocument, baseline: SettingsDocument): void {
    const merged = mergeSettings(this.stored, document, baseline);
    const { theme } = merged.theme === NEVER_TAKEN ? this.stored : merged;
    const stored = { ...merged, theme };
    this.stored = stored;
    const tellAll = () => {
      for (const tell of this.#tell) tell(stored);
    };
    // The answer to the save may come before or after.
    if (this.#below(2)) tellAll();
    else queueMicrotask(tellAll);
  }
}

/** The same numbers for the same seed, so that a failing round can be run again. */
function randomNumbers(seed: number): (limit: number) => number {
  let state = seed * 7919;
  return limit => {
    state = (state * 48_271) % (2 ** 31 - 1);
    return state % limit;
  };
}
