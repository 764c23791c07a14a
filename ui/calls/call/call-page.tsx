/** The call that is open, or why it can't be shown. */
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { CallView } from './call-view.tsx';
import './call-page.css';

export function CallPage({ id }: { readonly id: string }) {
  const t = useT();
  const { transcription } = useApp();
  const call = useStore(({ transcriptionCall: held }) => (held?.id === id ? held : null));
  const failure = useStore(({ transcriptionCallError: error }) =>
    error?.id === id ? error.kind : null,
  );
  return (
    <div className="call-page">
      <div className="call-page-way">
        <Button
          variant="ghost"
          size="sm"
          icon="chevronLeft"
          onClick={() => transcription.closeCall()}
        >
          {t('transcription.back')}
        </Button>
      </div>
      {failure && <ReadFailureNotice id={id} kind={failure} />}
      {call && <CallView call={call} />}
      {!call && !failure && (
        <LoadingBox className="pane-empty" size={18} label={t('common.loading')} />
      )}
    </div>
  );
}

interface ReadFailureNoticeProps {
  readonly id: string;
  readonly kind: 'missing' | 'upgrade' | 'retry';
}

function ReadFailureNotice({ id, kind }: ReadFailureNoticeProps) {
  const t = useT();
  const { transcription } = useApp();
  switch (kind) {
    case 'missing':
      return <Callout tone="warn">{t('transcription.error.unknown-call')}</Callout>;
    case 'upgrade':
      return <Callout tone="warn">{t('transcription.load.upgrade')}</Callout>;
    case 'retry':
      return (
        <Callout
          tone="warn"
          actions={
            <Button size="sm" icon="refresh" onClick={() => void transcription.retryCallRead(id)}>
              {t('transcription.retry')}
            </Button>
          }
        >
          {t('transcription.call.loadFailed')}
        </Callout>
      );
  }
}
