/** A browser elsewhere: that of an agent on a server, or on the computer that this window drives. */
import { useEffect, useMemo, useRef, useState } from 'react';
import { remoteBrowserAddress } from '../../../../src/application/browser/remote-browser-input.ts';
import { errorMessageText } from '../../../../src/application/texts/error-texts.ts';
import { remoteBrowserErrorText } from '../../../../src/application/texts/screen-error-texts.ts';
import type { AnnotationFrame } from '../../../../src/domain/browser/agent-tab.ts';
import { REMOTE_BROWSER_URL_MAX } from '../../../../src/domain/browser/remote-browser.ts';
import type { RemoteBrowserView } from '../../../../src/domain/browser/remote-browser-schema.ts';
import { VerdalError } from '../../../../src/domain/ports/port-errors.ts';
import { useApp, useCapabilities, useStore } from '../../../app/app-context.tsx';
import { useT } from '../../../app/use-t.ts';
import { Button } from '../../../kit/button.tsx';
import { Callout } from '../../../kit/callout.tsx';
import { IconButton } from '../../../kit/icon-button.tsx';
import { AddressBar } from '../address-bar.tsx';
import { annotateStartLabel, useAnnotateShortcut } from '../annotator/annotate-shortcut.ts';
import type { AnnotatorPage } from '../annotator/annotator-page.ts';
import { PageAnnotator } from '../annotator/page-annotator.tsx';
import { useTypedAddress } from '../use-typed-address.ts';
import { RemoteBrowserDialog } from './remote-browser-dialog.tsx';
import { RemoteBrowserInput } from './remote-browser-input.tsx';
import { pictureOf, RemoteBrowserStage } from './remote-browser-stage.tsx';
import { RemoteBrowserTabs } from './remote-browser-tabs.tsx';
import { useDocumentVisible } from './use-document-visible.ts';
import { useRemoteBrowserView } from './use-remote-browser-view.ts';
import './remote-browser-pane.css';

interface RemoteBrowserPaneProps {
  readonly chatId: string;
  readonly active?: boolean;
  /** It stands for the agent's tab, which has one page and no profile of its own. */
  readonly agentTab?: boolean;
}

interface RemoteAnnotation {
  readonly frame: AnnotationFrame;
  /** What the view showed when the picture was taken. */
  readonly source: string;
}

export function RemoteBrowserPane({
  chatId,
  active = true,
  agentTab = false,
}: RemoteBrowserPaneProps) {
  const t = useT();
  const { ports } = useApp();
  const { clientPlatform } = useCapabilities();
  const isWatched = useDocumentVisible() && active;
  const { link, view, failure, busy } = useRemoteBrowserView(chatId, isWatched);
  const [picture, setPicture] = useState<string | null>(null);
  const [annotation, setAnnotation] = useState<RemoteAnnotation | null>(null);
  const pane = useRef<HTMLElement>(null);

  const isReady = view?.status === 'ready';
  const src = view && pictureOf(view);
  const interactive =
    isReady && src !== null && picture === src && !busy && failure === null && isWatched;
  const { submitted, ...address } = useTypedAddress(view?.url ?? '');
  const navigate = (text: string) => {
    const url = remoteBrowserAddress(text);
    if (url === null) return link.fail(new VerdalError('remote-browser-url-invalid'));
    submitted();
    void link.act({ kind: 'navigate', url });
  };
  useBrowserRequest(chatId, isWatched && view !== null && !busy, navigate);

  const source = view && sourceOf(view);
  // Whatever the page shows later, the picture is of this.
  if (annotation && annotation.source !== '' && annotation.source !== source) {
    setAnnotation({ ...annotation, source: '' });
  }
  const annotate =
    interactive && !annotation
      ? () => setAnnotation({ frame: { image: src, ...view.viewport }, source: source ?? '' })
      : undefined;
  useAnnotateShortcut(
    () => annotate !== undefined && pane.current?.checkVisibility() === true,
    () => annotate?.(),
  );
  const page = useMemo<AnnotatorPage>(
    () => ({
      element: (x, y) => ports.remote.browserElement(chatId, x, y),
      box: (x, y) => ports.remote.browserElementBox(chatId, x, y),
    }),
    [ports, chatId],
  );
  return (
    <section
      ref={pane}
      className="browser-pane"
      aria-label={t(agentTab ? 'browser.agent.view' : 'remote.browser.title')}
    >
      {!agentTab && <RemoteBrowserTabs link={link} />}
      <AddressBar
        {...address}
        addressDisabled={!view || busy}
        maxLength={REMOTE_BROWSER_URL_MAX}
        placeholder={t('browser.addressExample')}
        canGoBack={interactive && view.canGoBack}
        canGoForward={interactive && view.canGoForward}
        reloadDisabled={!isReady || busy}
        onSubmit={() => navigate(address.address)}
        onBack={() => void link.act({ kind: 'back' })}
        onForward={() => void link.act({ kind: 'forward' })}
        onReload={() => void link.act({ kind: 'reload' })}
      >
        <Button
          type="submit"
          size="sm"
          disabled={!view || busy || address.address.trim() === ''}
          // The field would lose its words with the focus.
          onMouseDown={event => event.preventDefault()}
        >
          {t('remote.browser.go')}
        </Button>
        <IconButton
          icon="pencil"
          size="sm"
          label={annotateStartLabel(t, clientPlatform)}
          disabled={!annotate}
          onClick={annotate}
        />
      </AddressBar>
      {!agentTab && (
        <div className="remote-browser-scope">
          <p>{t('remote.browser.scope')}</p>
          <Button size="sm" variant="text" busy={busy} onClick={() => void link.removeProfile()}>
            {t('remote.browser.removeProfile')}
          </Button>
        </div>
      )}
      {failure && (
        <Callout tone="err">
          {failure.of === 'browser'
            ? remoteBrowserErrorText(t, failure.error)
            : errorMessageText(t, failure.error)}
        </Callout>
      )}
      {view?.dialog && <RemoteBrowserDialog link={link} dialog={view.dialog} />}
      {annotation && (
        <PageAnnotator
          page={page}
          frame={annotation.frame}
          active={isWatched}
          canPick={annotation.source !== ''}
          pickBusy={busy || failure !== null || !isReady}
          onClose={() => setAnnotation(null)}
        />
      )}
      <RemoteBrowserStage
        link={link}
        interactive={interactive}
        hidden={annotation !== null}
        onPicture={setPicture}
      />
      <RemoteBrowserInput link={link} ready={interactive} />
    </section>
  );
}

function sourceOf({ scope, instanceId, revision, url, activeTabId, viewport }: RemoteBrowserView) {
  const { width, height } = viewport;
  return JSON.stringify([scope, instanceId, revision, url, activeTabId, width, height]);
}

/** Goes where somebody in the window has asked this chat's browser to go. */
function useBrowserRequest(chatId: string, ready: boolean, navigate: (url: string) => void): void {
  const app = useApp();
  const request = useStore(({ ui }) => ui.browserRequest);
  const isForThis = ready && request?.chatId === chatId;
  const seq = isForThis ? request.seq : null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request is taken once
  useEffect(() => {
    if (!isForThis) return;
    app.patchUi({ browserRequest: null });
    navigate(request.url);
  }, [seq]);
}
