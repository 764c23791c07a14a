/** Whether a server may use the account's models, and how it gets to. */
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { Dot, type Tone } from '../../kit/status-marks.tsx';
import type { RouterLink } from './use-router-link.ts';

const TONES = {
  unlinked: 'neutral',
  authorizing: 'neutral',
  linked: 'ok',
  expired: 'err',
  error: 'err',
} as const satisfies Record<RouterLink['status'], Tone>;

export function RouterLinkCard({ router }: { readonly router: RouterLink }) {
  const t = useT();
  const isSignedIn = useStore(({ auth }) => auth.kind === 'signed-in');
  const { status, busy, refreshed } = router;
  const code = router.router?.error;
  const error = router.error ?? (code ? errorMessageText(t, new Error(code)) : null);
  return (
    <section className="server-part" aria-label={t('remote.router.title')} aria-busy={busy}>
      <p className="server-part-head">
        <strong>{t('remote.router.title')}</strong>
        <span className="server-status" role="status">
          <Dot tone={TONES[status]} />
          {t(`remote.router.status.${status}`)}
        </span>
      </p>
      {error && <Callout tone="err">{error}</Callout>}
      {status !== 'linked' &&
        (isSignedIn ? <LinkControls router={router} /> : <SignIn busy={busy} />)}
      {refreshed && (
        <p className="server-hint" role="status">
          {t('remote.router.refreshed')}
        </p>
      )}
    </section>
  );
}

function LinkControls({ router: { status, busy, link, cancel } }: { readonly router: RouterLink }) {
  const t = useT();
  const isAuthorizing = status === 'authorizing';
  const label = status === 'unlinked' ? 'remote.router.link' : 'remote.router.relink';
  return (
    <>
      <p className="server-hint">
        {t(isAuthorizing ? 'remote.router.browserHint' : 'remote.router.consent')}
      </p>
      <div className="server-buttons">
        <Button variant="primary" disabled={busy || isAuthorizing} onClick={link}>
          {t(isAuthorizing ? 'remote.router.status.authorizing' : label)}
        </Button>
        {isAuthorizing && (
          <Button variant="ghost" onClick={cancel}>
            {t('common.cancel')}
          </Button>
        )}
      </div>
    </>
  );
}

function SignIn({ busy }: { readonly busy: boolean }) {
  const t = useT();
  const { auth } = useApp();
  const { kind, routerUrl } = useStore(state => state.auth);
  const isWaiting = kind === 'waiting-browser';
  return (
    <>
      <p className="server-hint">{t('remote.router.loginHint')}</p>
      <div className="server-buttons">
        <Button disabled={isWaiting || busy} onClick={() => void auth.signIn(routerUrl)}>
          {t(isWaiting ? 'remote.router.waitLogin' : 'remote.router.login')}
        </Button>
      </div>
    </>
  );
}
