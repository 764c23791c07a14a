/** The installers of each system, and how it takes them. */
import { useId, useState } from 'react';
import type { Translator } from '../../../src/application/texts/translator.ts';
import {
  type DesktopInstaller,
  type DesktopRelease,
  installersFor,
  type ReleaseOs,
  releaseOsList,
} from '../../../src/domain/updates/release-feed.ts';
import { useT } from '../../app/use-t.ts';
import { CopyButton } from '../../kit/copy-button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { useTabStrip } from '../../workspace/tab-strip/use-tab-strip.ts';
import { installerLabel, linuxInstallCommand, withSize } from './installer-text.ts';
import { OsGlyph } from './os-glyph.tsx';

interface DownloadsOsTabsProps {
  readonly release: DesktopRelease;
  /** The system on which the page is. */
  readonly own: ReleaseOs;
}

export function DownloadsOsTabs({ release, own }: DownloadsOsTabsProps) {
  const t = useT();
  const id = useId();
  const [chosen, setChosen] = useState(own);
  const systems = releaseOsList(release);
  const selected = [chosen, own].find(os => systems.includes(os)) ?? systems[0];
  const strip = useTabStrip(selected ?? null);
  return (
    <>
      <div
        {...strip}
        role="tablist"
        aria-label={t('downloads.install.title')}
        className="downloads-tabs"
      >
        {systems.map(os => (
          <button
            key={os}
            id={`${id}${os}`}
            type="button"
            role="tab"
            className="downloads-tab"
            aria-selected={os === selected}
            aria-controls={`${id}${os}panel`}
            tabIndex={os === selected ? 0 : -1}
            onClick={() => setChosen(os)}
          >
            <OsGlyph os={os} size={16} />
            {t(`downloads.system.${os}`)}
            {os === own && <small>{t('downloads.yourSystem')}</small>}
          </button>
        ))}
      </div>
      {systems.map(os => (
        <div
          key={os}
          id={`${id}${os}panel`}
          role="tabpanel"
          aria-labelledby={`${id}${os}`}
          inert={os !== selected}
          hidden={os !== selected}
        >
          <InstallSteps t={t} os={os} installers={installersFor(release, os)} />
        </div>
      ))}
    </>
  );
}

interface InstallStepsProps {
  readonly t: Translator;
  readonly os: ReleaseOs;
  readonly installers: readonly DesktopInstaller[];
}

function InstallSteps({ t, os, installers }: InstallStepsProps) {
  const commands = installers.map(linuxInstallCommand).filter(command => command !== null);
  return (
    <div className="downloads-steps">
      <div className="downloads-files">
        {installers.map((installer, index) => (
          <a
            key={installer.name}
            className={`btn btn-md ${index === 0 ? 'btn-primary' : 'btn-default'} downloads-file`}
            href={installer.url}
            target="_blank"
            rel="noopener noreferrer"
          >
            <Icon name="download" size={16} />
            <span>
              {installerLabel(t, installer)}
              <small>{withSize(t, `.${installer.ext}`, installer.size)}</small>
            </span>
          </a>
        ))}
      </div>
      {os !== 'linux' && <p className="downloads-note">{t(`downloads.note.${os}`)}</p>}
      <ol>
        <li>
          {t(`downloads.step.${os}.1`)}
          {commands.map(command => (
            <div key={command} className="downloads-command">
              <code className="selectable">{command}</code>
              <CopyButton text={command} label={t('downloads.copyCommand')} />
            </div>
          ))}
        </li>
        <li>{t(`downloads.step.${os}.2`)}</li>
        <li>{t('downloads.step.signIn')}</li>
      </ol>
    </div>
  );
}
