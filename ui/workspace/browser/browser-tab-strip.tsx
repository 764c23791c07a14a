import type { ComponentProps } from 'react';
import { AGENT_TAB, type BrowserTab } from '../../../src/application/browser/browser-tabs.ts';
import type { ChatBrowser } from '../../../src/application/browser/chat-browser.ts';
import { shortAddress } from '../../../src/application/browser/page-addresses.ts';
import type { AgentTabState } from '../../../src/domain/browser/agent-tab.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import { Spinner } from '../../kit/spinner.tsx';
import { NewTabButton, StripTab, TabStrip } from '../tab-strip/tab-strip.tsx';

export function BrowserTabStrip({ browser }: { readonly browser: ChatBrowser }) {
  const t = useT();
  const { open, agent, isAgentShown, shown } = browser.get();
  const selected = isAgentShown ? AGENT_TAB : shown?.id;
  return (
    <TabStrip
      label={t('workspace.browser')}
      active={selected === undefined ? null : String(selected)}
    >
      {agent.tab && (
        <BrowserTabButton
          icon="sparkles"
          loading={agent.tab.loading}
          text={t('browser.agent.tab', { title: nameOf(agent.tab) || 'about:blank' })}
          title={agent.tab.url}
          isActive={isAgentShown}
          closeLabel={t('browser.agent.close')}
          onSelect={() => browser.select(AGENT_TAB)}
          onClose={() => browser.closeAgentTab()}
        />
      )}
      {open.tabs.map(tab => (
        <BrowserTabButton
          key={tab.id}
          icon="globe"
          loading={tab.loading}
          text={nameOf(tab) || t('browser.newTab')}
          title={tab.url || t('browser.newTab')}
          isActive={tab.id === selected}
          closeLabel={t('browser.closeTab')}
          onSelect={() => browser.select(tab.id)}
          onClose={() => browser.closeTab(tab.id)}
        />
      ))}
      <NewTabButton label={t('browser.newTab')} onClick={() => browser.addTab()} />
    </TabStrip>
  );
}

function nameOf({ title, url }: Pick<AgentTabState | BrowserTab, 'title' | 'url'>): string {
  return title || shortAddress(url);
}

interface BrowserTabButtonProps extends Omit<ComponentProps<typeof StripTab>, 'children'> {
  readonly icon: IconName;
  readonly loading: boolean;
  readonly text: string;
}

function BrowserTabButton({ icon, loading, text, ...tab }: BrowserTabButtonProps) {
  return (
    <StripTab {...tab}>
      {loading ? <Spinner size={16} /> : <Icon name={icon} size={16} />}
      <span>{text}</span>
    </StripTab>
  );
}
