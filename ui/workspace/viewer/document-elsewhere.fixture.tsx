/** A document that lies on another computer, which this window drives. */
import { createRoot } from 'react-dom/client';
import {
  controlledCapabilities,
  desktopCapabilities,
} from '../../../src/application/ports/capabilities.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { AppProvider } from '../../app/app-context.tsx';
import { DocumentPreviewView } from './document-preview-view.tsx';

const { app } = await startScriptedWindow(
  {
    'files.documentPreview': { kind: 'html', url: 'tarn-preview://there/letter.html' },
    'remoteControl.portFile': (device: string, url: string) => ({
      status: 200,
      type: 'text/html',
      data: btoa(`${url} on ${device}`),
    }),
  },
  controlledCapabilities(desktopCapabilities('linux'), { id: 'office', name: 'Office' }),
);

createRoot(document.getElementById('root') as HTMLElement).render(
  <AppProvider value={{ app }}>
    <DocumentPreviewView path="/letter.docx" version={0} hidden={false} />
  </AppProvider>,
);
