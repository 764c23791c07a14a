/** The accounts of the stand-in, their keys, and what both have used. */
import { hash, randomBytes, randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { z } from 'zod';
import type { AccountUser } from '../../src/domain/account/auth-state.ts';
import { toMillionth } from '../../src/domain/account/money.ts';
import { ROUTER_KEY_PREFIX } from '../../src/shared/build-settings.ts';
import { KeptState } from '../kept-state.ts';
import type { Json } from './protocols/protocol.ts';

const FREE_TOKENS_A_MONTH = 1_000_000;
const STATE_FILE = 'accounts.json';

const accountSchema = z.object({
  name: z.string(),
  email: z.string(),
  balance: z.number(),
  /** Tokens of free models by month, "2027-01". */
  freeTokens: z.record(z.string(), z.number()),
});

const keySchema = z.object({
  id: z.string(),
  digest: z.string(),
  email: z.string(),
  device: z.string(),
  /** Credits by day, "2027-01-31". */
  spent: z.record(z.string(), z.number()),
});

const stateSchema = z.object({
  accounts: z.array(accountSchema),
  keys: z.array(keySchema),
});

type Account = z.infer<typeof accountSchema>;
type KeyRecord = z.infer<typeof keySchema>;

export interface IssuedKey {
  readonly key: string;
  readonly keyId: string;
  readonly user: AccountUser;
}

export interface Charge {
  readonly cost: number;
  readonly freeTokens: number;
}

export class Accounts {
  readonly #startCredits: number;
  readonly #kept: KeptState<z.infer<typeof stateSchema>>;

  /** Without a folder nothing outlives the process. */
  constructor(folder: string | undefined, startCredits: number) {
    this.#startCredits = startCredits;
    const file = folder ? join(folder, STATE_FILE) : null;
    this.#kept = new KeptState(file, stateSchema, { accounts: [], keys: [] });
  }

  get users(): readonly AccountUser[] {
    return this.#state.accounts.map(({ name, email }) => ({ name, email }));
  }

  /** The key itself is told only here; what stays is its digest. */
  issueKey(user: AccountUser, device: string): IssuedKey {
    const account = this.#accountOf(user);
    const key = `${ROUTER_KEY_PREFIX}_${randomBytes(30).toString('base64url')}`;
    const keyId = randomUUID();
    const { name, email } = account;
    this.#state.keys.push({ id: keyId, digest: digestOf(key), email, device, spent: {} });
    this.#save();
    return { key, keyId, user: { name, email } };
  }

  /** The id of a key that is in force. */
  idOf(key: string): string | null {
    const digest = digestOf(key);
    return this.#state.keys.find(record => record.digest === digest)?.id ?? null;
  }

  /** Undefined once the key is revoked. */
  emailOf(keyId: string): string | undefined {
    return this.#state.keys.find(({ id }) => id === keyId)?.email;
  }

  ownerOf(keyId: string): AccountUser {
    const { name, email } = this.#accountOfKey(this.#key(keyId));
    return { name, email };
  }

  revoke(keyId: string): void {
    this.#state.keys = this.#state.keys.filter(({ id }) => id !== keyId);
    this.#save();
  }

  revokeAll(): void {
    this.#state.keys = [];
    this.#save();
  }

  setBalance(balance: number): void {
    for (const account of this.#state.accounts) account.balance = balance;
    this.#save();
  }

  charge(keyId: string, { cost, freeTokens }: Charge): void {
    const key = this.#state.keys.find(({ id }) => id === keyId);
    // The key may have been revoked while its last answer ran.
    if (!key) return;
    const account = this.#accountOfKey(key);
    const day = today();
    const month = day.slice(0, 7);
    account.balance = toMillionth(account.balance - cost);
    account.freeTokens[month] = (account.freeTokens[month] ?? 0) + freeTokens;
    key.spent[day] = toMillionth((key.spent[day] ?? 0) + cost);
    this.#save();
  }

  canPay(keyId: string): boolean {
    return this.#accountOfKey(this.#key(keyId)).balance > 0;
  }

  credits(keyId: string): Json {
    const { balance } = this.#accountOfKey(this.#key(keyId));
    return { balance, held: 0, available: balance, free_quota: this.freeQuota(keyId) };
  }

  freeQuota(keyId: string): { readonly remaining: number; readonly resets_at: string } & Json {
    const month = today().slice(0, 7);
    const used = this.#accountOfKey(this.#key(keyId)).freeTokens[month] ?? 0;
    const start = new Date(`${month}-01T00:00:00Z`);
    const end = new Date(start);
    end.setUTCMonth(end.getUTCMonth() + 1);
    return {
      limit: FREE_TOKENS_A_MONTH,
      used,
      remaining: Math.max(0, FREE_TOKENS_A_MONTH - used),
      period_start: start.toISOString(),
      resets_at: end.toISOString(),
    };
  }

  describeKey(keyId: string): Json {
    const { id, device, spent } = this.#key(keyId);
    const since = (days: number) => {
      const first = new Date(Date.now() - (days - 1) * 86_400_000).toISOString().slice(0, 10);
      const amounts = Object.entries(spent).filter(([day]) => day >= first);
      return toMillionth(amounts.reduce((sum, [, amount]) => sum + amount, 0));
    };
    return {
      id,
      name: device,
      label: `${ROUTER_KEY_PREFIX}_…`,
      disabled: false,
      is_management_key: false,
      usage: since(36_500),
      usage_daily: since(1),
      usage_weekly: since(7),
      usage_monthly: since(30),
    };
  }

  #key(keyId: string): KeyRecord {
    const key = this.#state.keys.find(({ id }) => id === keyId);
    if (!key) throw new Error('no such key');
    return key;
  }

  #accountOfKey({ email }: KeyRecord): Account {
    return this.#accountOf({ name: email, email });
  }

  /** Whoever signs in for the first time has an account from then on. */
  #accountOf({ name, email }: AccountUser): Account {
    const known = this.#state.accounts.find(account => account.email === email);
    if (known) return known;
    const account = { name, email, balance: this.#startCredits, freeTokens: {} };
    this.#state.accounts.push(account);
    return account;
  }

  get #state(): z.infer<typeof stateSchema> {
    return this.#kept.value;
  }

  #save(): void {
    this.#kept.save();
  }
}

function digestOf(key: string): string {
  return hash('sha256', key);
}

function today(): string {
  return new Date().toISOString().slice(0, 10);
}
