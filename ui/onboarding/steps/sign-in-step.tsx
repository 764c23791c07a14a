import { AuthStateCallout } from '../../account/sign-in/auth-state-callout.tsx';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { StepCopy } from './step-copy.tsx';

export function SignInStep() {
  const t = useT();
  const isSignedIn = useStore(({ auth }) => auth.kind === 'signed-in');
  return (
    <div className="onboarding-columns">
      <StepCopy
        eyebrow={t('onboarding.signin.eyebrow')}
        title={t('onboarding.signin.title')}
        text={t('onboarding.signin.text')}
      >
        <AuthStateCallout onboarding />
        {!isSignedIn && <p className="onboarding-note">{t('auth.footer')}</p>}
      </StepCopy>
      <div className="onboarding-art onboarding-slogan theme-dark" aria-hidden="true">
        <strong>
          {t('auth.side.line1')}
          <br />
          {/* A slogan, and English in every language. */}
          <span lang="en">{t('auth.side.line2')}</span>
        </strong>
        <p>{t('auth.side.text')}</p>
      </div>
    </div>
  );
}
