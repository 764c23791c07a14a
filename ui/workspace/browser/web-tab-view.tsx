import { useEffect, useRef } from 'react';
import type { BrowserTab } from '../../../src/application/browser/browser-tabs.ts';
import type { ChatBrowser } from '../../../src/application/browser/chat-browser.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { PaneEmpty } from '../../kit/empty-state.tsx';
import { AddressBar } from './address-bar.tsx';
import { PageButtons } from './page-buttons.tsx';
import { PlacedPage } from './placed-page.tsx';
import { useTypedAddress } from './use-typed-address.ts';

interface WebTabViewProps {
  readonly browser: ChatBrowser;
  readonly tab: BrowserTab;
  readonly onAnnotate: (() => void) | undefined;
}

/** One of the user's own pages. */
export function WebTabView({ browser, tab, onAnnotate }: WebTabViewProps) {
  const { url, page, loading, canGoBack, canGoForward } = tab;
  const { submitted, ...address } = useTypedAddress(url);
  // Whoever opens a new tab wants to enter an address.
  const isAskedFor = useRef(url === '' && !tab.spare);
  useEffect(() => {
    if (isAskedFor.current) address.addressRef.current?.focus();
  }, [address.addressRef]);
  const act = (kind: 'back' | 'forward' | 'reload' | 'stop') => () => browser.act(tab, kind);
  return (
    <>
      <AddressBar
        {...address}
        {...{ loading, canGoBack, canGoForward }}
        reloadDisabled={url === '' || (page === null && loading)}
        onAddressChange={text => {
          browser.claim(tab);
          address.onAddressChange(text);
        }}
        onSubmit={() => {
          if (browser.enter(address.address)) submitted();
        }}
        onBack={act('back')}
        onForward={act('forward')}
        onReload={act('reload')}
        onStop={act('stop')}
      >
        <PageButtons url={url} onAnnotate={onAnnotate} />
      </AddressBar>
      <WebPage browser={browser} tab={tab} />
    </>
  );
}

function WebPage({ browser, tab }: Pick<WebTabViewProps, 'browser' | 'tab'>) {
  const t = useT();
  const { webTabs, ports } = useApp();
  const { url, title, page, loading, failure } = tab;
  if (page !== null) {
    const target = { kind: 'tab', contentsId: page } as const;
    return (
      <PlacedPage
        key={page}
        label={title || url}
        place={bounds => webTabs.attach(bounds && page, bounds)}
        picture={async () => (await ports.agentTabs.annotationFrame(target))?.image ?? null}
      />
    );
  }
  if (url === '') {
    return <PaneEmpty icon="globe" title={t('browser.emptyTitle')} hint={t('browser.emptyHint')} />;
  }
  if (loading) return null;
  const reason = failure === undefined ? t('browser.pageClosed') : errorMessageText(t, failure);
  return (
    <PaneEmpty icon="alertCircle" title={reason}>
      <Button onClick={() => browser.act(tab, 'reload')}>{t('browser.reload')}</Button>
    </PaneEmpty>
  );
}
