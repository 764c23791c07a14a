/** The settings over a main process that the test plays, as the computer or the browser has them. */

import {
  controlledCapabilities,
  desktopCapabilities,
  webCapabilities,
} from '../../../src/application/ports/capabilities.ts';
import { uiLanguage } from '../../../src/application/texts/language-forms.ts';
import { makeTranslator } from '../../../src/application/texts/translator.ts';
import type { UsageSummary } from '../../../src/domain/account/usage-summary.ts';
import { routerModel } from '../../../test/support/agent/router-model.ts';
import { chat } from '../../../test/support/records/chat-records.ts';
import { draw } from '../../../test/support/window/draw.ts';
import { type Answers, startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { settingsSearchEntries } from '../search/settings-search.ts';
import { labelsOfSections } from '../search/use-settings-search.ts';
import { SettingsMount } from '../settings-mount.tsx';
import type { LoadedSettings } from './loaded-settings.tsx';
import { findLostSettings } from './lost-settings.fixture.ts';
import '../../tokens.css';
import '../../base.css';

const spent = { cost: 3, inputTokens: 2000, outputTokens: 1000 };
const usage: UsageSummary = {
  range: '30d',
  bucket: 'day',
  buckets: [{ start: 0, ...spent }],
  tasks: 1,
  ...spent,
  models: [{ modelId: 'large', share: 1, ...spent }],
  top: [{ chatId: 'busy', title: 'Tidy up', folder: null, modelId: 'large', lastAt: 0, ...spent }],
};
const credits = {
  balance: 90,
  held: 10,
  available: 80,
  freeQuota: {
    limit: 10,
    used: 1,
    remaining: 9,
    periodStart: '2026-01-01',
    resetsAt: '2026-02-01',
  },
};

const FOLDERS = ['/home/me/Work'];

const LOADED: LoadedSettings = {
  usage: {
    range: '30d',
    setRange() {},
    resource: { value: usage, error: null, loading: false, reload() {} },
  },
  folders: { value: FOLDERS, error: null, loading: false, reload() {} },
};

const desktop = desktopCapabilities('linux');
const CAPABILITIES = {
  desktop,
  web: webCapabilities('linux'),
  controlled: controlledCapabilities(desktop, { id: 'other', name: 'Other' }),
};

async function show(place: keyof typeof CAPABILITIES, answers: Answers = {}): Promise<void> {
  const host = await startScriptedWindow(
    {
      'balance.snapshot': { balance: credits, router: { kind: 'online' }, fetchedAt: 1 },
      'catalog.list': [routerModel('large')],
      'usage.summary': usage,
      'folders.list': FOLDERS,
      'usage.device': { today: 1, week: 2, month: 3, total: 4 },
      'settings.load': { language: 'en' },
      'agent.listChats': [
        chat('busy'),
        chat('old', { title: 'Old', archivedAt: 1 }),
        chat('older', { title: 'Older', archivedAt: 1 }),
        chat('gone', { title: 'Gone', archivedAt: 1, deletedAt: 2 }),
      ],
      'agent.remove': undefined,
      'agent.purge': undefined,
      'agent.archive': undefined,
      'agent.restore': undefined,
      ...answers,
    },
    CAPABILITIES[place],
  );
  const { store, capabilities } = host.app;
  const lostSettings = () => {
    const state = store.get();
    const t = makeTranslator(uiLanguage(state.settings.language), 'linux', capabilities.localPlace);
    const entries = settingsSearchEntries(
      t,
      labelsOfSections({ capabilities, state, loaded: LOADED }),
    );
    return findLostSettings(
      entries.flatMap(({ title, labels, targets }) =>
        [title, ...labels].map(label => ({ title, label, target: targets.get(label) })),
      ),
    );
  };
  Object.assign(window, { host, lostSettings });
  draw(
    <AppProvider value={{ app: host.app }}>
      <button type="button">Behind</button>
      <SettingsMount />
    </AppProvider>,
  );
  host.app.openSettings();
}

Object.assign(window, { show });
