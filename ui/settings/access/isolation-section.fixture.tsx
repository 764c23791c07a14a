/** The settings of isolation as they are on Windows, over a main process that the test plays. */

import { desktopCapabilities } from '../../../src/application/ports/capabilities.ts';
import { draw } from '../../../test/support/window/draw.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { IsolationSection } from './isolation-section.tsx';
import '../../tokens.css';
import '../../base.css';

const answers = {
  'settings.load': { language: 'en' },
  'sandbox.isolationLevels': { vm: null, process: null, none: null },
  'sandbox.fixFirewall': true,
};
const host = await startScriptedWindow(answers, desktopCapabilities('win32'));

Object.assign(window, { host });
draw(
  <AppProvider value={{ app: host.app }}>
    <IsolationSection />
  </AppProvider>,
);
