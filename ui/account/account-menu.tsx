/** Who is signed in and with how much money, at the foot of the sidebar, and what can be done about it. */
import { lazy, Suspense, useRef, useState } from 'react';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Menu } from '../kit/overlays/menu.tsx';
import type { RowAction } from '../kit/overlays/use-row-menu.tsx';
import { AccountButton } from './account-button.tsx';

const DownloadAppsDialog = lazy(async () => {
  const { DownloadAppsDialog } = await import('./downloads/download-apps-dialog.tsx');
  return { default: DownloadAppsDialog };
});

/** `compact`: only the avatar. */
export function AccountMenu({ compact = false }: { readonly compact?: boolean }) {
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const [downloading, setDownloading] = useState<boolean>();
  const actions = useAccountActions(() => setDownloading(true));
  return (
    <>
      <AccountButton ref={button} compact={compact} open={open} onClick={() => setOpen(!open)} />
      <Menu
        open={open}
        anchor={button}
        placement="top"
        label={t('account.menu')}
        items={actions}
        onSelect={id => actions.find(action => action.id === id)?.run()}
        onClose={() => setOpen(false)}
      />
      {downloading !== undefined && (
        <Suspense>
          <DownloadAppsDialog open={downloading} onClose={() => setDownloading(false)} />
        </Suspense>
      )}
    </>
  );
}

function useAccountActions(showDownloads: () => void): readonly RowAction[] {
  const t = useT();
  const app = useApp();
  const { auth, capabilities } = app;
  const isSignedIn = useStore(state => state.auth.kind === 'signed-in');
  const actions: readonly (RowAction | false)[] = [
    {
      id: 'settings',
      label: t('account.settings'),
      hint: t('shortcuts.settings'),
      icon: 'settings',
      run: () => app.openSettings(),
    },
    capabilities.desktopDownloads === true && {
      id: 'downloads',
      label: t('account.downloadApps'),
      icon: 'download',
      run: showDownloads,
    },
    isSignedIn && {
      id: 'topup',
      label: t('account.topUp'),
      icon: 'plus',
      separatorBefore: true,
      run: () => auth.topUp(),
    },
    {
      id: 'cabinet',
      label: t('account.cabinet'),
      icon: 'externalLink',
      separatorBefore: !isSignedIn,
      run: () => auth.openCabinet(),
    },
    !capabilities.controlled && {
      id: 'signout',
      label: t('account.signOut'),
      icon: 'logOut',
      separatorBefore: true,
      run: () => auth.signOut(),
    },
  ];
  return actions.filter(action => action !== false);
}
