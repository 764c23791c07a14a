/** The settings, also of somebody with many archived chats, and an empty dialog for comparison. */
import { type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { chat } from '../../test/support/records/chat-records.ts';
import { startScriptedWindow } from '../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../ui/app/app-context.tsx';
import { Dialog } from '../../ui/kit/overlays/dialog.tsx';
import { SettingsDialog } from '../../ui/settings/dialog/settings-dialog.tsx';
import { Sidebar } from '../../ui/sidebar/sidebar.tsx';
import '../../ui/fonts.css';
import '../../ui/tokens.css';
import '../../ui/base.css';

let show: (content: ReactNode) => void = () => {};

function Place(): ReactNode {
  const [content, setContent] = useState<ReactNode>(null);
  show = setContent;
  return content;
}

const { app } = await startScriptedWindow();
createRoot(document.getElementById('root') as HTMLElement).render(
  <AppProvider value={{ app }}>
    {/* By then a window has drawn icons, amounts and texts of every weight. */}
    <Sidebar />
    <Place />
  </AppProvider>,
);

/** Milliseconds until the dialog has been painted. */
async function open(dialog: ReactNode): Promise<number> {
  const begin = performance.now();
  flushSync(() => show(dialog));
  await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
  return performance.now() - begin;
}

Object.assign(window, {
  openEmpty: () => open(<Dialog open bare size="xl" title="Empty" onClose={() => {}} />),
  openSettings: () => open(<SettingsDialog open onClose={() => {}} />),
  openArchive: (count: number) => {
    const chats = Array.from({ length: count }, (_, n) => chat(`chat ${n}`, { archivedAt: n + 1 }));
    app.store.patch({ chats, ui: { ...app.store.get().ui, settingsSection: 'archive' } });
    return open(<SettingsDialog open onClose={() => {}} />);
  },
});
