/** Calls: the first set-up, then the recording under way and all there are, or the one that is open. */
import { localTranscriptionUnavailable } from '../../src/application/calls/local-transcription.ts';
import { useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { LoadingBox } from '../kit/loading-box.tsx';
import { Page } from '../kit/page.tsx';
import { CallPage } from './call/call-page.tsx';
import { ImportBanner } from './import/import-banner.tsx';
import { ImportDropZone } from './import/import-drop-zone.tsx';
import { useCallImport } from './import/use-call-import.tsx';
import { CallsList } from './list/calls-list.tsx';
import {
  CallPermissionsNotice,
  LoadErrorNotice,
  ModelsStatus,
  TranscriptionUnavailableNotice,
} from './notices.tsx';
import { RecordButton } from './record-button.tsx';
import { useCallSearch } from './search/use-call-search.ts';
import { EngineSetup } from './setup/engine-setup.tsx';
import './calls-page.css';

export default function CallsPage() {
  const t = useT();
  const openId = useStore(({ ui }) => ui.transcriptionCallId);
  const snapshot = useStore(state => state.transcription);
  const loadError = useStore(state => state.transcriptionLoadError);
  const search = useCallSearch(openId !== null);
  const importing = useCallImport();
  if (openId !== null) return <CallPage key={openId} id={openId} />;
  const isSetUp = snapshot?.setupDone === true;
  return (
    <ImportDropZone>
      <Page
        title={t('nav.transcription')}
        actions={isSetUp && <RecordButton onImport={importing.open} />}
      >
        <p className="calls-intro">{t('transcription.subtitle')}</p>
        {snapshot && localTranscriptionUnavailable(snapshot) && (
          <TranscriptionUnavailableNotice snapshot={snapshot} />
        )}
        {snapshot && !localTranscriptionUnavailable(snapshot) && (
          <>
            <ModelsStatus snapshot={snapshot} />
            <CallPermissionsNotice snapshot={snapshot} />
          </>
        )}
        {isSetUp && <ImportBanner />}
        {isSetUp && (
          <CallsList
            snapshot={snapshot}
            onImport={importing.open}
            query={search.query}
            onQuery={search.setQuery}
          />
        )}
        {snapshot && !isSetUp && <EngineSetup snapshot={snapshot} />}
        {!snapshot &&
          (loadError ? (
            <LoadErrorNotice upgrade={loadError === 'upgrade'} />
          ) : (
            <LoadingBox className="page-empty" size={18} label={t('common.loading')} />
          ))}
        {importing.input}
      </Page>
    </ImportDropZone>
  );
}
