/** What this profile keeps of remote control over restarts: one settings row. */
import { z } from 'zod';
import {
  type DeferredMessage,
  deferredMessageSchema,
} from '../../../domain/computers/deferred-message.ts';
import { PEER_DEVICE_ID_PATTERN } from '../../../domain/computers/devices.ts';
import {
  DEFAULT_REMOTE_CONTROL_POLICY,
  type RemoteControlPolicy,
} from '../../../domain/computers/policy.ts';
import { isRecord } from '../../../shared/unknown-values.ts';

const SETTINGS_KEY = 'remoteControl';

export interface RemoteControlSettings {
  /** The account's other devices may drive this computer. */
  readonly enabled: boolean;
  readonly policy: RemoteControlPolicy;
  /** Messages for computers that are away. */
  readonly deferred: readonly DeferredMessage[];
  /** Those that were taken off that list right before they were sent. */
  readonly deferredInFlight: readonly DeferredMessage[];
  /** The last time step whose authenticator code was accepted: each works once. */
  readonly approvalCounter: number;
  /** Wrong codes since the last right one, the locks that they caused, and the end of the last. */
  readonly codeFailures: number;
  readonly codeLocks: number;
  readonly codeLockedUntil: number;
}

export interface ProfileSettings {
  get(key: string, fallback: unknown): unknown;
  set(key: string, value: unknown): void;
  /** Keeps a copy of the row as it is. */
  quarantine(key: string): void;
}

const count = z.int().min(0);
const deviceId = z.string().regex(PEER_DEVICE_ID_PATTERN);
const level = z.enum(['view', 'drive']);

export class StoredRemoteControl {
  readonly #settings: ProfileSettings;
  #value: RemoteControlSettings;

  constructor(settings: ProfileSettings, log: (line: string) => void) {
    this.#settings = settings;
    const { value, unreadable } = readRemoteControl(settings.get(SETTINGS_KEY, undefined));
    this.#value = value;
    if (unreadable.length === 0) return;
    settings.quarantine(SETTINGS_KEY);
    log(`remote-control: not readable, and kept in a copy: ${unreadable.join(', ')}`);
  }

  get value(): RemoteControlSettings {
    return this.#value;
  }

  /** Fails, and changes nothing, when it can't be written. */
  save(patch: Partial<RemoteControlSettings>): void {
    const value = { ...this.#value, ...patch };
    this.#settings.set(SETTINGS_KEY, value);
    this.#value = value;
  }
}

/**
 * Reads each part for itself: a damaged message must not open this computer to devices that its
 * owner has blocked. `unreadable` names the parts that were lost.
 */
export function readRemoteControl(stored: unknown): {
  readonly value: RemoteControlSettings;
  readonly unreadable: readonly string[];
} {
  const unreadable: string[] = [];
  const record = recordOf(stored, SETTINGS_KEY);
  const policy = recordOf(record.policy, 'policy');
  // Earlier versions knew the account's devices by other ids.
  const isEarlier = Object.hasOwn(policy, 'allowControl');
  const { desktopActions, keepAwake, webApprovals } = DEFAULT_REMOTE_CONTROL_POLICY;
  const value: RemoteControlSettings = {
    enabled: read(record, 'enabled', z.boolean(), false) && policy.allowControl !== false,
    policy: {
      desktopActions: read(policy, 'desktopActions', z.boolean(), desktopActions),
      keepAwake: read(policy, 'keepAwake', z.boolean(), keepAwake),
      webApprovals: read(policy, 'webApprovals', z.boolean(), webApprovals),
      levels: isEarlier ? {} : levelsOf(policy.levels),
      blocked: isEarlier ? [] : readEach(policy.blocked, 'blocked', deviceId),
    },
    deferred: readEach(record.deferred, 'deferred', deferredMessageSchema),
    deferredInFlight: readEach(record.deferredInFlight, 'deferredInFlight', deferredMessageSchema),
    approvalCounter: read(record, 'approvalCounter', z.int(), -1),
    codeFailures: read(record, 'codeFailures', count, 0),
    codeLocks: read(record, 'codeLocks', count, 0),
    codeLockedUntil: read(record, 'codeLockedUntil', z.number().min(0), 0),
  };
  return { value, unreadable };

  function read<Value>(
    from: Readonly<Record<string, unknown>>,
    name: string,
    schema: z.ZodType<Value>,
    fallback: Value,
  ): Value {
    if (from[name] === undefined) return fallback;
    const { success, data } = schema.safeParse(from[name]);
    if (success) return data;
    unreadable.push(name);
    return fallback;
  }

  function readEach<Value>(list: unknown, name: string, schema: z.ZodType<Value>): Value[] {
    if (list === undefined) return [];
    const items: readonly unknown[] = Array.isArray(list) ? list : [undefined];
    return items.flatMap((item, index) => {
      const { success, data } = schema.safeParse(item);
      if (success) return [data];
      unreadable.push(`${name}.${index}`);
      return [];
    });
  }

  /** A device whose level can't be read had been given one: it may watch, and no more. */
  function levelsOf(levels: unknown): RemoteControlPolicy['levels'] {
    const ids = Object.entries(recordOf(levels, 'levels')).filter(
      ([id]) => deviceId.safeParse(id).success,
    );
    return Object.fromEntries(
      ids.map(([id, given]) => [id, read({ [id]: given ?? null }, id, level, 'view')]),
    );
  }

  function recordOf(part: unknown, name: string): Readonly<Record<string, unknown>> {
    if (isRecord(part)) return part;
    if (part !== undefined) unreadable.push(name);
    return {};
  }
}
