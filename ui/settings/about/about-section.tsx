/** What this application is, and who makes it. */
import { shownReleaseVersion } from '../../../src/domain/updates/release-version.ts';
import { PRODUCT_URL } from '../../../src/shared/build-settings.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Logo } from '../../kit/logo.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { ErrorReportsCard } from './error-reports-card.tsx';
import { UpdatesCard } from './updates-card.tsx';
import './about-section.css';

export function AboutSection() {
  const t = useT();
  const { capabilities } = useApp();
  return (
    <>
      <Product />
      {capabilities.updates && (
        <SettingsGroup title={t('settings.updates')}>
          <UpdatesCard />
        </SettingsGroup>
      )}
      <SettingsGroup title={t('settings.about.privacy')}>
        <ErrorReportsCard />
      </SettingsGroup>
    </>
  );
}

function Product() {
  const t = useT();
  const app = useApp();
  const year = new Date().getFullYear();
  return (
    <div className="about-product">
      <Logo size="lg" />
      <div className="about-words">
        <strong>{t('settings.about.productName')}</strong>
        {/* Another computer may run another version. */}
        {!app.capabilities.controlled && (
          <span className="about-version">
            {t('settings.about.version')} {shownReleaseVersion(app.version)}
          </span>
        )}
        <span>{t('common.copyright', { year, name: t('settings.about.companyName') })}</span>
      </div>
      <div className="about-more">
        <Button icon="externalLink" onClick={() => app.openExternal(PRODUCT_URL)}>
          {t('settings.about.site')}
        </Button>
        <Button icon="play" onClick={() => app.onboarding.restartOnboarding()}>
          {t('settings.about.tour')}
        </Button>
      </div>
    </div>
  );
}
