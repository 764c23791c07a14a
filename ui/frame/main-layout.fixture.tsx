/** The window of a user who is signed in, over a main process that takes every change of a chat. */

import { desktopCapabilities, webCapabilities } from '../../src/application/ports/capabilities.ts';
import { draw } from '../../test/support/window/draw.ts';
import { type Answers, startScriptedWindow } from '../../test/support/window/scripted-window.ts';
import { AppProvider } from '../app/app-context.tsx';
import '../tokens.css';
import '../base.css';
import { MainLayout } from './main-layout.tsx';
import { ToastHost } from './toast-host.tsx';
import { WindowCommands } from './window-commands.ts';

const CHANGES = ['rename', 'pin', 'archive', 'remove', 'restore'];

async function show(answers: Answers, isWeb = false) {
  const given = {
    ...Object.fromEntries(CHANGES.map(method => [`agent.${method}`, undefined])),
    'settings.load': { language: 'en' },
    ...answers,
  };
  const capabilities = isWeb ? webCapabilities('linux') : desktopCapabilities('linux');
  const scripted = await startScriptedWindow(given, capabilities);
  Object.assign(window, { scripted });
  draw(
    <AppProvider value={{ app: scripted.app }}>
      <ToastHost>
        <WindowCommands enabled />
        <MainLayout />
      </ToastHost>
    </AppProvider>,
  );
}

Object.assign(window, { show });
