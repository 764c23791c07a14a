/** The part of the sign-in that changes: why it is needed, the way to it, and the wait for it. */
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout, CalloutHostContext } from '../../kit/callout.tsx';
import { CopyButton } from '../../kit/copy-button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import './auth-state-callout.css';

export function AuthStateCallout() {
  const app = useApp();
  const t = useT();
  const auth = useStore(state => state.auth);
  const offline = useStore(({ router }) => router.kind === 'offline');
  const expired = auth.kind === 'expired';
  const revoked = expired && auth.reason === 'revoked';
  return (
    <div className="auth-state">
      {/* In place: a passing notice would be gone when the user is back from the browser. */}
      <CalloutHostContext value={undefined}>
        {expired && (
          <Callout tone="warn" title={t(revoked ? 'auth.revoked' : 'auth.expired')}>
            {t(revoked ? 'auth.revokedHint' : 'auth.expiredHint')}
          </Callout>
        )}
        {auth.kind === 'signed-out' && auth.failure && (
          <Callout tone="err" title={t('auth.failed')}>
            {t(`auth.failed.${auth.failure}`)}
          </Callout>
        )}
        {offline && (
          <Callout
            tone="err"
            title={t('auth.offline')}
            actions={
              <Button size="sm" icon="refresh" onClick={() => app.auth.refreshBalance()}>
                {t('auth.offlineRetry')}
              </Button>
            }
          >
            {t('auth.offlineHint', { url: auth.routerUrl })}
          </Callout>
        )}
      </CalloutHostContext>
      {auth.kind === 'waiting-browser' ? (
        <WaitingForBrowser url={auth.url} unopened={auth.unopened ?? false} />
      ) : (
        <>
          <Button
            variant="primary"
            size="lg"
            icon="externalLink"
            wide
            autoFocus
            disabled={offline}
            onClick={() => app.auth.signIn(auth.routerUrl)}
          >
            {t(expired ? 'auth.signInAgain' : 'auth.signIn')}
          </Button>
          <Button
            variant="text"
            iconRight="externalLink"
            className="auth-state-register"
            onClick={() => app.auth.openRegistration()}
          >
            {t('auth.createAccount')}
          </Button>
        </>
      )}
    </div>
  );
}

interface WaitingForBrowserProps {
  readonly url: string;
  readonly unopened: boolean;
}

function WaitingForBrowser({ url, unopened }: WaitingForBrowserProps) {
  const app = useApp();
  const t = useT();
  return (
    <div className="auth-waiting" data-auth-url={url}>
      <p role="status">
        {unopened ? <Icon name="alertCircle" size={16} /> : <Spinner />}
        {t(unopened ? 'auth.unopened' : 'auth.waiting')}
      </p>
      <p>{t(unopened ? 'auth.unopenedHint' : 'auth.waitingHint')}</p>
      {/* Also for a browser that the user doesn't want to use. */}
      <div className={unopened ? 'auth-waiting-link is-whole' : 'auth-waiting-link'}>
        <span>{url}</span>
        <CopyButton text={url} label={t('auth.copyLink')} />
      </div>
      <div className="auth-waiting-actions">
        <Button icon="externalLink" autoFocus onClick={() => app.auth.reopenBrowser()}>
          {t('auth.reopen')}
        </Button>
        <Button variant="ghost" onClick={() => app.auth.cancelSignIn()}>
          {t('common.cancel')}
        </Button>
      </div>
    </div>
  );
}
