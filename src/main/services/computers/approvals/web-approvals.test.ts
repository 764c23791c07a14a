import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { codeFor } from '../../../../../test/support/computers/authenticator.ts';
import { NO_WEB_APPROVAL_LOCKOUT } from '../../../../domain/computers/approval-lockout.ts';
import { DEFAULT_REMOTE_CONTROL_POLICY } from '../../../../domain/computers/policy.ts';
import { verifyTotp } from './totp.ts';
import { type StoredApprovals, WebApprovals } from './web-approvals.ts';

const MINUTE = 60_000;

/** A computer's approvals, and the authenticator that its owner holds. */
class Owner {
  stored: StoredApprovals = {
    policy: DEFAULT_REMOTE_CONTROL_POLICY,
    approvalCounter: -1,
    ...NO_WEB_APPROVAL_LOCKOUT,
  };
  secret: string | null = null;
  readonly notices: string[] = [];
  readonly approvals = new WebApprovals({
    secret: {
      load: async () => this.secret,
      save: async secret => {
        this.secret = secret;
      },
    },
    stored: () => this.stored,
    save: patch => {
      this.stored = { ...this.stored, ...patch };
    },
    publish: () => {},
    identity: () => ({ account: 'vera@example.org' }),
    computerName: () => 'Стол: 1',
    notify: (_, body) => this.notices.push(body),
    language: () => 'en',
  });

  /** Sets the authenticator up, and waits until its next code. */
  async enrol(): Promise<void> {
    const { secret } = this.approvals.begin();
    await this.approvals.confirm(codeFor(secret));
    vi.advanceTimersByTime(MINUTE);
  }

  code(stepsAhead = 0): string {
    return codeFor(this.secret ?? '', stepsAhead);
  }

  async fail(times: number): Promise<readonly string[]> {
    const verdicts: string[] = [];
    for (let index = 0; index < times; index += 1) {
      verdicts.push(await this.approvals.check(this.code(5)));
    }
    return verdicts;
  }
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2027-01-01T00:00:10Z') });
});
afterEach(() => {
  vi.useRealTimers();
});

// The published values for the secret "12345678901234567890".
test.each([
  [59, '287082'],
  [1_111_111_109, '081804'],
  [1_234_567_890, '005924'],
  [20_000_000_000, '353130'],
])('the code at second %i is %s', (second, code) => {
  const secret = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ';
  expect(verifyTotp(secret, code, second * 1000, -1)).toBe(Math.floor(second / 30));
});

test('a first code switches approvals on, and approves nothing itself', async () => {
  const owner = new Owner();
  const { approvals } = owner;
  await expect(approvals.confirm('123456')).rejects.toThrow('remote-control-code-setup-required');
  const replaced = codeFor(approvals.begin().secret);
  const { secret, uri } = approvals.begin();
  expect(uri).toBe(
    `otpauth://totp/Tarn%20Verdal%20(%D0%A1%D1%82%D0%BE%D0%BB%3A%201)%3Avera%40example.org?secret=${secret}&issuer=Tarn%20Verdal&algorithm=SHA1&digits=6&period=30`,
  );
  await expect(approvals.confirm(replaced)).rejects.toThrow('remote-control-code-invalid');
  const code = codeFor(secret);
  await approvals.confirm(code);
  expect(owner.stored.policy.webApprovals).toBe(true);
  expect(await approvals.check(code)).toBe('invalid');
});

test('a set-up that is dropped while it ends leaves no secret', async () => {
  const owner = new Owner();
  const confirmed = owner.approvals.confirm(codeFor(owner.approvals.begin().secret));
  await Promise.resolve();
  const forgotten = owner.approvals.forget();
  await expect(confirmed).rejects.toThrow('remote-control-code-setup-required');
  await forgotten;
  expect([owner.secret, owner.stored.policy.webApprovals]).toEqual([null, false]);
});

test('a code counts once, also when it comes twice at the same time, and a step early or late', async () => {
  const owner = new Owner();
  await owner.enrol();
  const code = owner.code(-1);
  const verdicts = await Promise.all([owner.approvals.check(code), owner.approvals.check(code)]);
  expect(verdicts).toEqual(['ok', 'invalid']);
  expect(await owner.approvals.check(owner.code(1))).toBe('ok');
  expect(await owner.approvals.check(owner.code())).toBe('invalid');
  expect(await owner.approvals.check(owner.code(2))).toBe('invalid');
});

test('every fifth wrong code locks for longer, and the twentieth switches approvals off', async () => {
  const owner = new Owner();
  await owner.enrol();
  for (const minutes of [15, 30, 60]) {
    expect(await owner.fail(5)).toEqual(Array(5).fill('invalid'));
    expect(owner.notices.at(-1)).toContain(`locked for ${minutes} minutes`);
    vi.advanceTimersByTime(minutes * MINUTE - 1000);
    expect(await owner.approvals.check(owner.code())).toBe('locked');
    vi.advanceTimersByTime(1000);
  }
  await owner.fail(5);
  expect(owner.notices.at(-1)).toContain('20 wrong codes in a row');
  expect([owner.secret, owner.stored.policy.webApprovals]).toEqual([null, false]);
  expect(await owner.approvals.check('123456')).toBe('invalid');
});

test('a right code forgives the wrong ones before it', async () => {
  const owner = new Owner();
  await owner.enrol();
  await owner.fail(4);
  expect(await owner.approvals.check(owner.code())).toBe('ok');
  await owner.fail(4);
  expect(owner.notices).toEqual([]);
});
