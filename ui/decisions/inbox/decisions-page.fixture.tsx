/** The inbox beside a field of another page, over a main process that the test plays. */

import type { DecisionsSnapshot } from '../../../src/domain/decisions/decisions.ts';
import type { SettingsDocument } from '../../../src/domain/settings/settings-document.ts';
import { draw } from '../../../test/support/window/draw.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../app/app-context.tsx';
import DecisionsPage from './decisions-page.tsx';
import '../../tokens.css';
import '../../base.css';

async function show(snapshot: DecisionsSnapshot, settings: SettingsDocument): Promise<void> {
  const host = await startScriptedWindow({
    'settings.load': { language: 'en', ...settings },
    'decisions.snapshot': snapshot,
    'decisions.delegate': undefined,
    'agent.answerPermission': undefined,
    'agent.answerQuestion': undefined,
    'agent.dismissQuestion': undefined,
  });
  Object.assign(window, {
    host,
    tell: (snapshot: DecisionsSnapshot) => host.events.emit({ port: 'decisions', snapshot }),
  });
  draw(
    <AppProvider value={{ app: host.app }}>
      <div style={{ display: 'flex', height: '100%' }}>
        <DecisionsPage />
      </div>
    </AppProvider>,
  );
}

Object.assign(window, { show });
