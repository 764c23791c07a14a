import type { RemoteBrowserLink } from '../../../../src/application/browser/remote-browser-link.ts';
import { useT } from '../../../app/use-t.ts';
import { IconButton } from '../../../kit/icon-button.tsx';
import { useTabStrip } from '../../files/use-tab-strip.ts';
import { BrowserTabButton } from '../browser-tab-strip.tsx';

export function RemoteBrowserTabs({ link }: { readonly link: RemoteBrowserLink }) {
  const t = useT();
  const { view, busy } = link.get();
  const strip = useTabStrip(view?.activeTabId ?? null);
  return (
    <div {...strip} role="tablist" aria-label={t('workspace.browser')} className="file-tabs">
      {view?.tabs.map(({ id, title, url }) => (
        <BrowserTabButton
          key={id}
          icon="globe"
          loading={false}
          text={title || url || t('browser.newTab')}
          title={url}
          isActive={id === view.activeTabId}
          disabled={busy}
          closeLabel={t('browser.closeTab')}
          onSelect={() => void link.act({ kind: 'selectTab', id })}
          onClose={() => void link.act({ kind: 'closeTab', id })}
        />
      ))}
      <IconButton
        icon="plus"
        size="sm"
        label={t('browser.newTab')}
        disabled={busy || !view}
        onClick={() => void link.act({ kind: 'openTab' })}
      />
    </div>
  );
}
