import { normalizeAddress } from '../../../src/application/browser/address-bar.ts';
import type { ChatBrowser } from '../../../src/application/browser/chat-browser.ts';
import type { AgentTabState } from '../../../src/domain/browser/agent-tab.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { AddressBar } from './address-bar.tsx';
import { PageButtons } from './page-buttons.tsx';
import { PlacedPage } from './placed-page.tsx';
import { useTypedAddress } from './use-typed-address.ts';

interface AgentTabPlaceholderProps {
  readonly browser: ChatBrowser;
  readonly tab: AgentTabState;
  readonly onAnnotate: (() => void) | undefined;
}

/** The page that the agent browses with. The user may take it elsewhere. */
export function AgentTabPlaceholder({ browser, tab, onAnnotate }: AgentTabPlaceholderProps) {
  const t = useT();
  const { agentTabs } = useApp().ports;
  const { chatId, url, loading, canGoBack, canGoForward } = tab;
  const { submitted, ...address } = useTypedAddress(url);
  const go = (kind: 'back' | 'forward' | 'reload' | 'stop') => () =>
    void browser.actOnAgentTab({ kind });
  const submit = () => {
    const entered = normalizeAddress(address.address);
    if (entered === null) return;
    submitted();
    void browser.actOnAgentTab({ kind: 'navigate', url: entered });
  };
  return (
    <>
      <AddressBar
        {...address}
        {...{ loading, canGoBack, canGoForward }}
        onSubmit={submit}
        onBack={go('back')}
        onForward={go('forward')}
        onReload={go('reload')}
        onStop={go('stop')}
      >
        <PageButtons url={url} onAnnotate={onAnnotate} />
      </AddressBar>
      <PlacedPage
        label={t('browser.agent.view')}
        place={bounds => {
          agentTabs.attach(bounds && chatId, bounds).catch(() => {});
        }}
        picture={() => agentTabs.frame(chatId)}
      />
    </>
  );
}
