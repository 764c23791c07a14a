/** Leads the user through installing a server of their own, which then appears in the account. */
import { type ReactNode, useEffect, useRef } from 'react';
import { serverDisplayName } from '../../../src/application/servers/server-names.ts';
import { SERVER_ENROLL_COMMAND } from '../../../src/domain/servers/server-address.ts';
import { SERVER_INSTALL_COMMAND } from '../../../src/shared/build-settings.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { Disclosure } from '../../kit/disclosure.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { Dot } from '../../kit/status-marks.tsx';
import { SetupCommand } from './setup-command.tsx';
import {
  type EnrollmentDiscoveryView,
  useEnrollmentDiscovery,
} from './use-enrollment-discovery.ts';

interface EnrollmentFlowProps {
  readonly onCancel: () => void;
  readonly onDone: () => void;
}

export function EnrollmentFlow({ onCancel, onDone }: EnrollmentFlowProps) {
  const t = useT();
  const discovery = useEnrollmentDiscovery(onDone);
  const first = useRef<HTMLHeadingElement>(null);
  useEffect(() => first.current?.focus(), []);
  const title = t('remote.enrollment.title');
  return (
    <section className="enrollment" aria-label={title}>
      <h4>{title}</h4>
      <ol className="enrollment-steps">
        <li>
          <h5 ref={first} tabIndex={-1}>
            {t('remote.enrollment.installTitle')}
          </h5>
          <p className="server-hint">{t('remote.enrollment.requirements')}</p>
          <SetupCommand
            collapsible
            command={SERVER_INSTALL_COMMAND}
            label={t('remote.setup.copyInstall')}
          />
        </li>
        <li>
          <h5>{t('remote.enrollment.authorizeTitle')}</h5>
          <p className="server-hint">{t('remote.enrollment.authorizeHow')}</p>
          <p className="server-hint">{t('remote.enrollment.leaveConsole')}</p>
        </li>
        <li>
          <h5>{t('remote.enrollment.accountTitle')}</h5>
          <EnrolledServer discovery={discovery} />
        </li>
      </ol>
      <Disclosure title={t('remote.enrollment.expiredTitle')}>
        <p className="server-hint">{t('remote.enrollment.expiredHint')}</p>
        <SetupCommand command={SERVER_ENROLL_COMMAND} label={t('remote.enrollment.copyRetry')} />
      </Disclosure>
      <div className="server-buttons">
        <Button variant="ghost" onClick={onCancel}>
          {t('common.cancel')}
        </Button>
      </div>
    </section>
  );
}

function EnrolledServer({ discovery }: { readonly discovery: EnrollmentDiscoveryView }) {
  const t = useT();
  const { auth, toasts } = useApp();
  const account = useStore(state => state.auth);
  const signIn = useAction({ exclusive: true, onError: text => toasts.toast(text, 'error') });
  const { busy, error, importing, refresh } = discovery;
  const isSignedIn = account.kind === 'signed-in';
  const signInButton = (label: ReactNode, variant: 'default' | 'primary') => (
    <Button
      variant={variant}
      busy={signIn.busy}
      onClick={() => void signIn.run(() => auth.reauthenticate(account.routerUrl))}
    >
      {label}
    </Button>
  );
  return (
    <>
      {error && (
        <Callout
          tone={error === 'signIn' || error === 'unavailable' ? 'warn' : 'err'}
          actions={
            error === 'signIn' &&
            isSignedIn &&
            signInButton(t('remote.enrollment.signInAgain'), 'default')
          }
        >
          {t(`remote.enrollment.error.${error}`)}
        </Callout>
      )}
      {account.kind === 'waiting-browser' && (
        <div className="server-buttons">
          <span role="status">{t('remote.enrollment.waitingBrowser')}</span>
          <Button onClick={() => void auth.reopenBrowser()}>
            {t('remote.enrollment.openBrowser')}
          </Button>
        </div>
      )}
      {isSignedIn && error !== 'signIn' && (
        <div className="server-buttons">
          <span className="server-status" role="status">
            {busy || importing ? <Spinner size={14} /> : <Dot tone="neutral" pulse />}
            {importing
              ? t('remote.enrollment.importing', { name: serverDisplayName(t, importing) })
              : t('remote.enrollment.account', { email: account.user.email })}
          </span>
          <Button variant="ghost" size="sm" icon="refresh" disabled={busy} onClick={refresh}>
            {t('remote.enrollment.refresh')}
          </Button>
        </div>
      )}
      {!isSignedIn && account.kind !== 'waiting-browser' && (
        <>
          <p className="server-hint">{t('remote.enrollment.signInHint')}</p>
          <div className="server-buttons">
            {signInButton(t('remote.enrollment.signIn'), 'primary')}
          </div>
        </>
      )}
    </>
  );
}
