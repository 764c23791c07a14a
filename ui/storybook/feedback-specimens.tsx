import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import { CopyButton } from '../kit/copy-button.tsx';
import { DownloadStatus } from '../kit/download-status.tsx';
import { EmptyState, PaneEmpty } from '../kit/empty-state.tsx';
import { FadeText } from '../kit/fade-text.tsx';
import { LoadingBox } from '../kit/loading-box.tsx';
import { ProgressBar } from '../kit/progress-bar.tsx';
import { Skeleton } from '../kit/skeleton.tsx';
import { Spinner } from '../kit/spinner.tsx';
import { ToastView } from '../kit/toast-view.tsx';
import type { SampleTexts } from './sample-texts.ts';
import { Section, Specimen } from './specimen.tsx';

const ignore = () => {};

export function FeedbackSpecimens({ texts }: { readonly texts: SampleTexts }) {
  return (
    <Section title={texts.feedback}>
      <Specimen name="Callout" stacked>
        <Callout title={texts.infoTitle} onClose={ignore} closeLabel={texts.close}>
          {texts.infoText}
        </Callout>
        <Callout tone="ok">{texts.okText}</Callout>
        <Callout
          tone="warn"
          title={texts.warnTitle}
          actions={<Button size="sm">{texts.open}</Button>}
          onClose={ignore}
          closeLabel={texts.close}
        >
          {texts.warnText}
        </Callout>
        <Callout
          tone="err"
          title={texts.errTitle}
          actions={
            <Button size="sm" icon="refresh">
              {texts.retry}
            </Button>
          }
        >
          {texts.errText}
        </Callout>
      </Specimen>
      <Specimen name="ToastView" stacked>
        <div className="storybook-toast">
          <ToastView kind="info" text={texts.okText} onClose={ignore} />
        </div>
        <div className="storybook-toast">
          <ToastView kind="error" text={`${texts.errTitle}. ${texts.errText}`} onClose={ignore} />
        </div>
      </Specimen>
      <Specimen name="Spinner, LoadingBox">
        <Spinner />
        <Spinner size={20} label={texts.loading} />
        <LoadingBox label={texts.loading} />
      </Specimen>
      <Specimen name="ProgressBar" stacked>
        <ProgressBar value={44} label={texts.loading} />
        <ProgressBar value={100} label={texts.loading} />
        <ProgressBar value={null} label={texts.loading} />
      </Specimen>
      <Specimen name="Skeleton" stacked>
        <Skeleton width="40%" height={16} />
        <Skeleton width="90%" />
        <Skeleton width="75%" />
      </Specimen>
      <Specimen name="DownloadStatus" stacked>
        <DownloadStatus label={texts.speechModel} detail={texts.megabytes} progress={44} />
        <DownloadStatus label={texts.checking} />
        <DownloadStatus
          failed
          label={texts.speechModel}
          detail={texts.megabytes}
          message={texts.offline}
          action={{ label: texts.retry, icon: 'refresh', onClick: ignore }}
        />
      </Specimen>
      <Specimen name="EmptyState, PaneEmpty">
        <div className="storybook-pane">
          <EmptyState icon="messageSquare" title={texts.emptyTitle} hint={texts.emptyText}>
            <Button variant="primary" icon="plus">
              {texts.newTask}
            </Button>
          </EmptyState>
        </div>
        <div className="storybook-pane">
          <PaneEmpty icon="folderOpen" title={texts.emptyTitle} hint={texts.nameHint} />
        </div>
      </Specimen>
      <Specimen name="FadeText, CopyButton">
        <div className="storybook-narrow">
          <FadeText>{texts.longLine}</FadeText>
        </div>
        <CopyButton text={texts.longLine} />
      </Specimen>
    </Section>
  );
}
