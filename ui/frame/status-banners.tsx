import { type ComponentProps, useMemo } from 'react';
import type { AppCore } from '../../src/application/app/app-core.ts';
import type { AppState } from '../../src/application/app/app-state.ts';
import {
  type StatusBanner,
  statusBanners,
  type UnsupportedSandbox,
} from '../../src/application/tasks/status-banners.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import {
  sandboxErrorText,
  sandboxReasonText,
} from '../../src/application/texts/sandbox-error-texts.ts';
import type { Translator } from '../../src/application/texts/translator.ts';
import { equal } from '../../src/shared/unknown-values.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Callout, CalloutHostContext } from '../kit/callout.tsx';
import { useSettingsSectionOpener } from '../settings/use-settings-section-opener.ts';
import { RateLimitCountdown } from './rate-limit-countdown.tsx';
import './status-banners.css';

/** These say for themselves that the sandbox is in trouble. */
const FAILED_STOP = /^(sandbox-wsl-stop-failed|process-stop-timeout)(:|$)/;

/** What holds the user's tasks up. It stays in sight while it lasts, errors too. */
export function StatusBanners() {
  const app = useApp();
  const t = useT();
  const banners = useBanners(app);
  const openIsolation = useSettingsSectionOpener('isolation');
  if (banners.length === 0) return null;
  return (
    <CalloutHostContext value={undefined}>
      <div className="status-banners">
        {banners.map(banner => (
          <Callout
            key={banner.key}
            {...wording(banner, t, app, openIsolation)}
            closeLabel={t('banner.close')}
            onClose={() => app.chats.dismissBanner(banner.key)}
          />
        ))}
      </div>
    </CalloutHostContext>
  );
}

/** The store changes with every word of an answer, the banners hardly ever. */
function useBanners({ capabilities: { localPlace } }: AppCore): readonly StatusBanner[] {
  const select = useMemo(() => {
    let last: readonly StatusBanner[] = [];
    return (state: AppState) => {
      const next = statusBanners(state, localPlace);
      if (!equal(next, last)) last = next;
      return last;
    };
  }, [localPlace]);
  return useStore(select);
}

type Wording = Pick<ComponentProps<typeof Callout>, 'tone' | 'children' | 'actions'>;

function wording(
  banner: StatusBanner,
  t: Translator,
  { auth, sandbox }: AppCore,
  openIsolation: (() => void) | null,
): Wording {
  switch (banner.kind) {
    case 'expired':
      return {
        tone: 'warn',
        children: t(banner.revoked ? 'banner.revoked' : 'banner.expired'),
        actions: (
          <Button size="sm" variant="primary" onClick={() => auth.signIn(banner.routerUrl)}>
            {t('auth.signInAgain')}
          </Button>
        ),
      };
    case 'offline':
      return {
        tone: 'err',
        children: t('banner.routerOffline'),
        actions: (
          <Button size="sm" icon="refresh" onClick={() => auth.refreshBalance()}>
            {t('banner.routerOffline.retry')}
          </Button>
        ),
      };
    case 'rate-limited':
      return {
        tone: 'warn',
        children: <RateLimitCountdown key={banner.status.retryAt} status={banner.status} />,
      };
    case 'negative-balance':
      return {
        tone: 'err',
        children: t('banner.negative'),
        actions: (
          <Button size="sm" variant="primary" onClick={() => auth.topUp()}>
            {t('account.topUp')}
          </Button>
        ),
      };
    case 'sandbox-crashed': {
      const message = errorMessageText(t, banner.message);
      // What the user has to change would stop a new start, too.
      if (sandboxErrorText(t, banner.message)) return { tone: 'err', children: message };
      return {
        tone: 'err',
        children: FAILED_STOP.test(banner.message)
          ? message
          : t('banner.sandboxCrashed', { message }),
        actions: (
          <Button size="sm" icon="refresh" onClick={() => sandbox.restartSandbox()}>
            {t('sandbox.restart')}
          </Button>
        ),
      };
    }
    case 'sandbox-unsupported':
      return {
        tone: banner.sandbox.fallback ? 'warn' : 'err',
        children: unsupportedText(t, banner.sandbox),
        actions:
          banner.sandbox.reason === 'firewall' ? (
            <Button size="sm" variant="primary" icon="shield" onClick={() => sandbox.fixFirewall()}>
              {t('sandbox.fixFirewall')}
            </Button>
          ) : (
            openIsolation && (
              <Button size="sm" onClick={openIsolation}>
                {t('settings.isolation')}
              </Button>
            )
          ),
      };
    case 'model-unavailable':
      return { tone: 'warn', children: t('banner.modelUnavailable', { model: banner.name }) };
  }
}

function unsupportedText(t: Translator, { reason, fallback, warning }: UnsupportedSandbox): string {
  const why = sandboxReasonText(t, reason);
  const what = t(fallback ? 'banner.sandboxUnsupported' : 'banner.sandboxUnsupportedHard');
  const text = reason === 'firewall' ? t('sandbox.help.firewall') : `${what} ${why}.`;
  return warning === 'egress-advisory' ? `${text} ${t('banner.sandboxEgressAdvisory')}` : text;
}
