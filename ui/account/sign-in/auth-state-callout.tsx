/** The part of the sign-in that changes: why it is needed, the way to it, and the wait for it. */
import { initialsOf } from '../../../src/application/texts/names.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout, CalloutHostContext } from '../../kit/callout.tsx';
import { classNames } from '../../kit/class-names.ts';
import { CopyButton } from '../../kit/copy-button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import './auth-state-callout.css';

interface AuthStateCalloutProps {
  /** Among other things to read, and shown still when the sign-in is done. */
  readonly onboarding?: boolean;
}

export function AuthStateCallout({ onboarding = false }: AuthStateCalloutProps) {
  const app = useApp();
  const t = useT();
  const auth = useStore(state => state.auth);
  const offline = useStore(({ router }) => router.kind === 'offline');
  const expired = auth.kind === 'expired';
  const revoked = expired && auth.reason === 'revoked';
  if (onboarding && auth.kind === 'signed-in') {
    return (
      <div className="auth-signed-in" role="status">
        <span className="auth-signed-in-mark" aria-hidden="true">
          {initialsOf(auth.user.name)}
        </span>
        <div>
          <strong>{t('onboarding.signin.done', { name: auth.user.name })}</strong>
          <span className="auth-signed-in-mail">{auth.user.email}</span>
        </div>
      </div>
    );
  }
  return (
    <div className={classNames('auth-state', onboarding && 'is-onboarding')}>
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
            icon={onboarding ? undefined : 'externalLink'}
            iconRight={onboarding ? 'externalLink' : undefined}
            wide={!onboarding}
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
