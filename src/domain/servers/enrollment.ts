/** Why a server couldn't join the account. */
export type EnrollmentErrorKind =
  'signIn' | 'expired' | 'unavailable' | 'accountChanged' | 'generic';

export function enrollmentErrorKind(code: string): EnrollmentErrorKind {
  switch (code) {
    case 'remote-enrollment-sign-in-required':
    case 'remote-router-desktop-login-required':
      return 'signIn';
    case 'remote-enrollment-expired':
      return 'expired';
    case 'remote-enrollment-unavailable':
      return 'unavailable';
    case 'remote-enrollment-account-changed':
      return 'accountChanged';
    default:
      return 'generic';
  }
}
