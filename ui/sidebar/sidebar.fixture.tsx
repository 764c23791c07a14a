/** The sidebar over a main process that takes every change of a chat, and the test's chats and settings. */

import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import type { SettingsDocument } from '../../src/domain/settings/settings-document.ts';
import { draw } from '../../test/support/window/draw.ts';
import {
  type ScriptedWindow,
  startScriptedWindow,
} from '../../test/support/window/scripted-window.ts';
import { AppProvider } from '../app/app-context.tsx';
import { SettingsMount } from '../settings/settings-mount.tsx';
import { Sidebar } from './sidebar.tsx';
import '../tokens.css';
import '../base.css';

export interface SidebarWindow {
  show(chats: readonly ChatRecord[], settings: SettingsDocument): Promise<void>;
  readonly scripted: ScriptedWindow;
}

const CHANGES = ['rename', 'pin', 'archive', 'remove', 'restore', 'purge'];

const show: SidebarWindow['show'] = async (chats, settings) => {
  const scripted = await startScriptedWindow({
    ...Object.fromEntries(CHANGES.map(method => [`agent.${method}`, undefined])),
    'agent.listChats': chats,
    'settings.load': { language: 'en', ...settings },
    'sandbox.pickFolder': '/work/site',
  });
  Object.assign(window, { scripted });
  draw(
    <AppProvider value={{ app: scripted.app }}>
      <div style={{ display: 'flex', height: '100%' }}>
        <Sidebar />
      </div>
      <SettingsMount />
    </AppProvider>,
  );
};

Object.assign(window, { show });
