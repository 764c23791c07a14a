/** Offers whoever uses the application in a browser the one for their computer. */
import { useMemo } from 'react';
import type { Translator } from '../../../src/application/texts/translator.ts';
import { lastSegment } from '../../../src/domain/files/file-names.ts';
import {
  type DesktopInstaller,
  type DesktopRelease,
  desktopOsOf,
  installersFor,
} from '../../../src/domain/updates/release-feed.ts';
import { useApp } from '../../app/app-context.tsx';
import { type Resource, useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { DownloadsArt } from './downloads-art.tsx';
import { DownloadsCompareTable } from './downloads-compare-table.tsx';
import { DownloadsOsTabs } from './downloads-os-tabs.tsx';
import { installerLabel, withSize } from './installer-text.ts';
import { OsGlyph } from './os-glyph.tsx';
import './download-apps-dialog.css';

interface DownloadAppsDialogProps {
  readonly open: boolean;
  readonly onClose: () => void;
}

export function DownloadAppsDialog({ open, onClose }: DownloadAppsDialogProps) {
  const t = useT();
  const app = useApp();
  const own = desktopOsOf(app.capabilities.clientPlatform);
  const list = useResource(open ? () => app.desktopRelease() : null, [app, open]);
  const release = list.value;
  return (
    <Dialog
      open={open}
      onClose={onClose}
      size="lg"
      bare
      title={t('downloads.title')}
      className="downloads"
    >
      <IconButton
        icon="x"
        label={t('common.close')}
        className="downloads-close"
        onClick={onClose}
      />
      <header className="downloads-head">
        <div>
          <h2 tabIndex={-1} data-autofocus="">
            {t('downloads.heading')}
          </h2>
          <p>{t('downloads.lead')}</p>
          {release ? (
            <FeaturedInstaller
              t={t}
              installer={installersFor(release, own)[0] ?? release.installers[0]}
            />
          ) : (
            <ListStatus t={t} list={list} retries />
          )}
        </div>
        <DownloadsArt />
      </header>
      <DownloadsCompareTable t={t} />
      <section className="downloads-install">
        <h3>{t('downloads.install.title')}</h3>
        {release ? (
          <DownloadsOsTabs release={release} own={own} />
        ) : (
          <ListStatus t={t} list={list} />
        )}
      </section>
      {release && <ReleaseFooter t={t} release={release} />}
    </Dialog>
  );
}

interface FeaturedInstallerProps {
  readonly t: Translator;
  readonly installer: DesktopInstaller | undefined;
}

function FeaturedInstaller({ t, installer }: FeaturedInstallerProps) {
  if (!installer) return null;
  const { os, url, size } = installer;
  return (
    <div className="downloads-featured">
      <a className="btn btn-lg btn-primary" href={url} target="_blank" rel="noopener noreferrer">
        <OsGlyph os={os} size={20} />
        <span className="btn-label">
          {t('downloads.cta', { system: t(`downloads.system.${os}`) })}
        </span>
      </a>
      <small>{withSize(t, installerLabel(t, installer), size)}</small>
    </div>
  );
}

interface ListStatusProps {
  readonly t: Translator;
  readonly list: Resource<DesktopRelease>;
  readonly retries?: boolean;
}

function ListStatus({ t, list, retries = false }: ListStatusProps) {
  if (list.error === null) return <Spinner size={18} label={t('downloads.loading')} />;
  return (
    <div className="downloads-failed">
      <span role="status">{t('downloads.failed')}</span>
      {retries && (
        <Button icon="refresh" onClick={list.reload}>
          {t('downloads.retry')}
        </Button>
      )}
    </div>
  );
}

interface ReleaseFooterProps {
  readonly t: Translator;
  readonly release: DesktopRelease;
}

function ReleaseFooter({ t, release }: ReleaseFooterProps) {
  const { version, date, checksums } = release;
  const written = useMemo(() => {
    const format = new Intl.DateTimeFormat(t.language, {
      day: 'numeric',
      month: 'long',
      year: 'numeric',
    });
    return date === null ? null : format.format(new Date(date));
  }, [date, t.language]);
  return (
    <footer className="downloads-foot">
      {checksums !== null && (
        <span>
          <Icon name="shield" size={14} /> {t('downloads.checksums')}{' '}
          <a href={checksums} target="_blank" rel="noopener noreferrer">
            {lastSegment(checksums)}
          </a>
        </span>
      )}
      <span>
        {written === null
          ? t('downloads.versionOnly', { version })
          : t('downloads.version', { version, date: written })}
      </span>
    </footer>
  );
}
