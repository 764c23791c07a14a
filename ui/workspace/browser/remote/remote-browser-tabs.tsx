import type { RemoteBrowserLink } from '../../../../src/application/browser/remote-browser-link.ts';
import { useT } from '../../../app/use-t.ts';
import { Icon } from '../../../kit/icon.tsx';
import { NewTabButton, StripTab, TabStrip } from '../../tab-strip/tab-strip.tsx';

export function RemoteBrowserTabs({ link }: { readonly link: RemoteBrowserLink }) {
  const t = useT();
  const { view, busy } = link.get();
  return (
    <TabStrip label={t('workspace.browser')} active={view?.activeTabId ?? null}>
      {view?.tabs.map(({ id, title, url }) => (
        <StripTab
          key={id}
          title={url}
          isActive={id === view.activeTabId}
          disabled={busy}
          closeLabel={t('browser.closeTab')}
          onSelect={() => void link.act({ kind: 'selectTab', id })}
          onClose={() => void link.act({ kind: 'closeTab', id })}
        >
          <Icon name="globe" size={16} />
          <span>{title || url || t('browser.newTab')}</span>
        </StripTab>
      ))}
      <NewTabButton
        label={t('browser.newTab')}
        disabled={busy || !view}
        onClick={() => void link.act({ kind: 'openTab' })}
      />
    </TabStrip>
  );
}
