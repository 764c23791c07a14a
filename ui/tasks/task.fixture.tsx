/** The popovers and send rules of a chat, over a main process that the test plays. */
import { useRef, useState } from 'react';
import { DEFAULT_TASK_SETTINGS } from '../../src/domain/tasks/task-settings.ts';
import { routerModel } from '../../test/support/agent/router-model.ts';
import { chat } from '../../test/support/records/chat-records.ts';
import { draw } from '../../test/support/window/draw.ts';
import { startScriptedWindow } from '../../test/support/window/scripted-window.ts';
import { AppProvider } from '../app/app-context.tsx';
import { useActiveTaskPlace } from '../app/use-active-task-place.ts';
import { FreeQuotaBanner } from '../models/free-quota-banner.tsx';
import { ModelPicker } from '../models/model-picker.tsx';
import { useServerModels } from '../models/use-server-models.ts';
import { FoldersPopover } from './folders-popover.tsx';
import { IsolationPopover } from './isolation-popover.tsx';
import { useSendRules } from './use-send-rules.ts';
import '../tokens.css';
import '../base.css';

const project = { path: '/site', name: 'Site', mode: 'rw', createdAt: 0, updatedAt: 0 };
const host = await startScriptedWindow({
  'settings.load': {
    language: 'en',
    projects: [project],
    recentFolders: [1, 2, 3, 4, 5, 6, 7, 8].map(number => `/recent/r${number}`),
  },
  'catalog.list': [
    routerModel('gpt-deep', { default: true, reasoningEfforts: ['low', 'medium', 'high'] }),
    routerModel('qwen-mute', { tools: false }),
    routerModel('qwen-paid'),
    routerModel('qwen-free', { free: true, freeOf: 'qwen-paid' }),
  ],
  'sandbox.isolationLevels': {
    vm: 'isolation level vm is unavailable on linux',
    process: 'bwrap not found: `sudo apt install bubblewrap socat`',
    none: null,
  },
  'agent.listChats': [
    chat('free', { settings: { ...DEFAULT_TASK_SETTINGS, modelId: 'qwen-free' } }),
  ],
});

function Opener({
  name,
  Popover,
}: {
  readonly name: string;
  readonly Popover: typeof ModelPicker;
}) {
  const { settings } = useActiveTaskPlace();
  const anchor = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  return (
    <>
      <button ref={anchor} type="button" onClick={() => setOpen(!open)}>
        {name}
      </button>
      <Popover open={open} onClose={() => setOpen(false)} anchor={anchor} settings={settings} />
    </>
  );
}

function Screen() {
  const { banner, refused } = useSendRules(useServerModels(undefined));
  return (
    <main style={{ padding: '560px 400px 0' }}>
      {banner && <FreeQuotaBanner {...banner} />}
      <Opener name="Folders" Popover={FoldersPopover} />
      <Opener name="Models" Popover={ModelPicker} />
      <Opener name="Isolation" Popover={IsolationPopover} />
      <input type="button" value="Send" disabled={refused} />
    </main>
  );
}

Object.assign(window, { host });
draw(
  <AppProvider value={{ app: host.app }}>
    <Screen />
  </AppProvider>,
);
