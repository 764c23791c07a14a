import { useT } from '../../app/use-t.ts';
import { Logo } from '../../kit/logo.tsx';
import { AuthStateCallout } from './auth-state-callout.tsx';
import { DemoTerminal } from './demo-terminal.tsx';
import './sign-in-page.css';

/** What the window shows while nobody is signed in. It is dark in either theme. */
export function SignInPage() {
  const t = useT();
  return (
    <div className="sign-in theme-dark">
      <div className="sign-in-columns">
        <section className="sign-in-hero">
          <Logo size="lg" />
          <h1>
            {t('auth.side.line1')}
            <br />
            {/* A slogan, and English in every language. */}
            <span lang="en">{t('auth.side.line2')}</span>
          </h1>
          <p>{t('auth.side.text')}</p>
          <DemoTerminal />
        </section>
        <section className="sign-in-card">
          <h2>
            {t('auth.title')}
            <span aria-hidden="true">.</span>
          </h2>
          <p>{t('auth.subtitle')}</p>
          <AuthStateCallout />
          <p className="sign-in-note">{t('auth.footer')}</p>
        </section>
      </div>
    </div>
  );
}
