/**
 * Lets the owner of this computer approve actions outside the sandbox from the web edition, each with
 * a code of an authenticator that was set up here.
 */
import {
  type ApprovalLockout,
  FAILURES_TO_DISABLE,
  failedWebApprovalCode,
  NO_WEB_APPROVAL_LOCKOUT,
} from '../../../../domain/computers/approval-lockout.ts';
import type { RemoteControlPolicy } from '../../../../domain/computers/policy.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { APPLICATION_NAME } from '../../../../shared/build-settings.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import type { RouterIdentity } from '../registry/remote-control-router.ts';
import { newTotpSecret, verifyTotp } from './totp.ts';

const MINUTE_MS = 60_000;
/** In place of the account while nobody is signed in. */
const NO_ACCOUNT = 'Tarn';

export interface StoredApprovals extends ApprovalLockout {
  readonly policy: RemoteControlPolicy;
  /** The time step of the last accepted code: it and earlier ones count no more. */
  readonly approvalCounter: number;
}

export interface WebApprovalsOptions {
  /** Keeps the shared secret sealed; saving fails without a vault. */
  readonly secret: {
    load(): Promise<string | null>;
    save(secret: string | null): Promise<void>;
  };
  readonly stored: () => StoredApprovals;
  readonly save: (patch: Partial<StoredApprovals>) => void;
  /** Tells the windows of the new state. */
  readonly publish: () => void;
  readonly identity: () => Pick<RouterIdentity, 'account'> | undefined;
  readonly computerName: () => string;
  readonly notify: (title: string, body: string) => void;
  readonly language: () => 'ru' | 'en';
}

export type ApprovalVerdict = 'ok' | 'invalid' | 'locked';

export class WebApprovals {
  readonly #options: WebApprovalsOptions;
  /** What writes the secret. */
  readonly #changes = new SerialQueue<'secret'>();
  /** Of a set-up that waits for its first code. */
  #pending: string | undefined;

  constructor(options: WebApprovalsOptions) {
    this.#options = options;
  }

  /** Begins the set-up, anew if one has begun. */
  begin(): { readonly secret: string; readonly uri: string } {
    const secret = newTotpSecret();
    this.#pending = secret;
    return { secret, uri: this.#uriOf(secret) };
  }

  /** Ends the set-up with a first code, and switches web approvals on. */
  confirm(code: string): Promise<void> {
    return this.#changes.run('secret', async () => {
      const { secret: store, stored, save, publish } = this.#options;
      const secret = this.#pending;
      if (secret === undefined) throw new RemoteError('remote-control-code-setup-required');
      const step = verifyTotp(secret, code, Date.now(), -1);
      if (step === undefined) throw new RemoteError('remote-control-code-invalid');
      await store.save(secret);
      if (this.#pending !== secret) {
        // The owner has thought better of it meanwhile.
        await store.save(null);
        throw new RemoteError('remote-control-code-setup-required');
      }
      this.#pending = undefined;
      const policy = { ...stored().policy, webApprovals: true };
      save({ approvalCounter: step, ...NO_WEB_APPROVAL_LOCKOUT, policy });
      publish();
    });
  }

  /** Whether a web client may go on with this code. Each works once. */
  async check(code: string): Promise<ApprovalVerdict> {
    const { secret: store, stored, save } = this.#options;
    if (isLocked(stored())) return 'locked';
    const secret = stored().policy.webApprovals ? await store.load() : null;
    // Other codes may have come meanwhile; from here on nothing waits.
    const { policy, approvalCounter, ...lockout } = stored();
    if (isLocked(lockout)) return 'locked';
    const step =
      secret !== null && policy.webApprovals
        ? verifyTotp(secret, code, Date.now(), approvalCounter)
        : undefined;
    if (step !== undefined) {
      save({ approvalCounter: step, ...NO_WEB_APPROVAL_LOCKOUT });
      return 'ok';
    }
    const next = failedWebApprovalCode(lockout, Date.now());
    if (!next) {
      await this.#switchOff();
      return 'invalid';
    }
    save(next);
    if (isLocked(next)) this.#tellLock(next);
    return 'invalid';
  }

  /** Drops a set-up that has begun. */
  clear(): void {
    this.#pending = undefined;
  }

  /** The same, and no authenticator counts any more. */
  async forget(): Promise<void> {
    this.clear();
    await this.#changes.run('secret', () => this.#options.secret.save(null));
  }

  async #switchOff(): Promise<void> {
    const { stored, save, publish } = this.#options;
    save({ ...NO_WEB_APPROVAL_LOCKOUT, policy: { ...stored().policy, webApprovals: false } });
    this.#notify({
      en: `Web approvals are off: ${FAILURES_TO_DISABLE} wrong codes in a row. If this was not you, change your Tarn password.`,
      ru: `Одобрения из веб-версии выключены: ${FAILURES_TO_DISABLE} неверных кодов подряд. Если это не вы — смените пароль Tarn.`,
    });
    publish();
    await this.forget();
  }

  #tellLock({ codeFailures, codeLockedUntil }: ApprovalLockout): void {
    const minutes = Math.round((codeLockedUntil - Date.now()) / MINUTE_MS);
    this.#notify({
      en: `${codeFailures} wrong approval codes were entered from the web — approvals are locked for ${minutes} minutes.`,
      ru: `Из веб-версии введено ${codeFailures} неверных кодов одобрения — одобрения заблокированы на ${minutes} мин.`,
    });
  }

  #notify(texts: Readonly<Record<'ru' | 'en', string>>): void {
    this.#options.notify(APPLICATION_NAME, texts[this.#options.language()]);
  }

  /** What the authenticator reads from the picture. */
  #uriOf(secret: string): string {
    const { identity, computerName } = this.#options;
    const account = identity()?.account ?? NO_ACCOUNT;
    const label = `${APPLICATION_NAME} (${computerName()}):${account}`;
    const issuer = encodeURIComponent(APPLICATION_NAME);
    return `otpauth://totp/${encodeURIComponent(label.toWellFormed())}?secret=${secret}&issuer=${issuer}&algorithm=SHA1&digits=6&period=30`;
  }
}

function isLocked({ codeLockedUntil }: Pick<ApprovalLockout, 'codeLockedUntil'>): boolean {
  return Date.now() < codeLockedUntil;
}
