import { AGENT_TAB, type BrowserTab } from '../../../src/application/browser/browser-tabs.ts';
import type { ChatBrowser } from '../../../src/application/browser/chat-browser.ts';
import { shortAddress } from '../../../src/application/browser/page-addresses.ts';
import type { AgentTabState } from '../../../src/domain/browser/agent-tab.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import { Spinner } from '../../kit/spinner.tsx';
import { useTabStrip } from '../files/use-tab-strip.ts';
import '../files/file-tab-strip.css';

export function BrowserTabStrip({ browser }: { readonly browser: ChatBrowser }) {
  const t = useT();
  const { open, agent, isAgentShown, shown } = browser.get();
  const selected = isAgentShown ? AGENT_TAB : shown?.id;
  const strip = useTabStrip(selected === undefined ? null : String(selected));
  return (
    <div {...strip} role="tablist" aria-label={t('workspace.browser')} className="file-tabs">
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
      <IconButton
        icon="plus"
        size="sm"
        label={t('browser.newTab')}
        onClick={() => browser.addTab()}
      />
    </div>
  );
}

function nameOf({ title, url }: Pick<AgentTabState | BrowserTab, 'title' | 'url'>): string {
  return title || shortAddress(url);
}

interface BrowserTabButtonProps {
  readonly icon: IconName;
  readonly loading: boolean;
  readonly text: string;
  readonly title: string;
  readonly isActive: boolean;
  readonly closeLabel: string;
  readonly disabled?: boolean;
  readonly onSelect: () => void;
  readonly onClose: () => void;
}

export function BrowserTabButton(props: BrowserTabButtonProps) {
  const { icon, loading, text, title, isActive, closeLabel, disabled, onSelect, onClose } = props;
  return (
    <div className={classNames('file-tab', isActive && 'is-active')}>
      <button
        type="button"
        role="tab"
        aria-selected={isActive}
        tabIndex={isActive ? 0 : -1}
        title={title}
        className="file-tab-name"
        disabled={disabled}
        onClick={onSelect}
        // The middle button would otherwise scroll the strip.
        onMouseDown={event => event.button === 1 && event.preventDefault()}
        onAuxClick={event => event.button === 1 && onClose()}
        onKeyDown={({ key }) => key === 'Delete' && onClose()}
      >
        {loading ? <Spinner size={16} /> : <Icon name={icon} size={16} />}
        <span>{text}</span>
      </button>
      <span className="file-tab-end">
        <IconButton
          icon="x"
          size="xs"
          tabIndex={-1}
          label={closeLabel}
          disabled={disabled}
          onClick={onClose}
        />
      </span>
    </div>
  );
}
