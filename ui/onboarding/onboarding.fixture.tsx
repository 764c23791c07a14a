/** The introduction on a Mac, whose system the test plays. */

import { desktopCapabilities } from '../../src/application/ports/capabilities.ts';
import { draw } from '../../test/support/window/draw.ts';
import { startScriptedWindow } from '../../test/support/window/scripted-window.ts';
import { AppProvider } from '../app/app-context.tsx';
import '../tokens.css';
import '../base.css';
import OnboardingFlow from './onboarding-flow.tsx';

const permissions = {
  notifications: 'unknown',
  automation: 'not-determined',
  accessibility: 'not-determined',
  screen: 'not-determined',
};
const scripted = await startScriptedWindow(
  {
    'settings.load': { language: 'en' },
    'onboarding.load': { done: false, step: 'permissions', skipped: [], confirmed: [] },
    'onboarding.save': undefined,
    'onboarding.permissions': permissions,
    'onboarding.request': permissions,
    'onboarding.openSettings': undefined,
  },
  desktopCapabilities('darwin'),
);
Object.assign(window, { scripted, permissions });
draw(
  <AppProvider value={{ app: scripted.app }}>
    <OnboardingFlow />
  </AppProvider>,
);
