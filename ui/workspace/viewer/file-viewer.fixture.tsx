/** A viewer over a disk that the test writes to. */
import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { ToastHost } from '../../frame/toast-host.tsx';
import { FileViewer, type FileViewerProps } from './file-viewer.tsx';
import '../../tokens.css';
import '../../base.css';

const disk: Record<string, string> = {};
const scripted = await startScriptedWindow({
  'settings.load': { language: 'en' },
  'files.read': (path: string) => {
    const text = disk[path];
    if (text === undefined) return new Error('file-not-readable');
    const truncated = text.length > 1_000_000;
    return text.includes('\0')
      ? { kind: 'binary', size: text.length }
      : { kind: 'text', text: text.slice(0, 1_000_000), size: text.length, truncated };
  },
  'files.write': (path: string, text: string) => {
    disk[path] = text;
  },
  'files.previewUrl': 'about:blank',
  'files.documentPreview': { kind: 'none', reason: 'preparing' },
});

let refresh = () => {};

function Window(props: FileViewerProps) {
  const [version, setVersion] = useState(0);
  refresh = () => setVersion(version + 1);
  return (
    <AppProvider value={{ app: scripted.app }}>
      <ToastHost>
        <div style={{ height: '100vh' }}>
          <FileViewer version={version} {...props} />
        </div>
      </ToastHost>
    </AppProvider>
  );
}

const root = createRoot(document.getElementById('root') as HTMLElement);

const viewer = {
  disk,
  scripted,
  refresh: () => refresh(),
  show(path: string, text: string, props: Partial<FileViewerProps> = {}) {
    disk[path] = text;
    flushSync(() => root.render(<Window path={path} {...props} />));
  },
};

export type ViewerWindow = typeof viewer;

Object.assign(window, { viewer });
