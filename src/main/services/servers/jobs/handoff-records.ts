/**
 * What is written down of every job that was made from here. A hand-over that broke off, at whatever
 * point, goes on from its record, so that no schedule ever runs twice.
 */
import { z } from 'zod';
import {
  type RemoteJobDraft,
  remoteJobDraftSchema,
  remoteRevisionSchema,
  type ServerJob,
} from '../../../../domain/servers/server-jobs.ts';
import { transferIdSchema } from '../../../../domain/servers/transfer-manifest.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import { migrateProfileRows } from '../../store/profile-rows.ts';
import type { Store } from '../../store/store.ts';
import { HANDOFF_ROW_PREFIX } from '../../store/stored-settings.ts';

const LEGACY_KEY = 'remoteScheduleHandoffs';

const recordSchema = z.looseObject({
  /** Also the name by which the server and the task's fence know the hand-over. */
  id: z.string().regex(/^ho_[0-9a-f]{32}$/),
  connectionId: transferIdSchema,
  /** The digest of the draft: the same draft makes no second job. */
  fingerprint: z.string().min(1),
  ownershipGeneration: remoteRevisionSchema,
  jobId: transferIdSchema.nullable(),
  revision: remoteRevisionSchema.nullable(),
  /** "intent": neither the task's fence nor the server's job is confirmed yet. */
  phase: z.enum(['intent', 'local-disabled', 'pending', 'active', 'unknown', 'revoked']),
  /** Of a managed server: the state of the project with which the job was first prepared. */
  inputDigest: z.string().exactOptional(),
  input: z.unknown(),
});

const referenceSchema = z.object({
  requestId: transferIdSchema.exactOptional(),
  localTaskId: transferIdSchema.exactOptional(),
});

interface Handoff {
  readonly id: string;
  readonly connectionId: string;
  readonly fingerprint: string;
  readonly ownershipGeneration: number;
  readonly jobId: string | null;
  readonly revision: number | null;
  readonly inputDigest?: string;
}

export interface OpenHandoff extends Handoff {
  readonly phase: Exclude<z.infer<typeof recordSchema>['phase'], 'revoked'>;
  readonly input: RemoteJobDraft;
}

/** The job was removed: that is final. Of its draft only this is kept. */
export interface RevokedHandoff extends Handoff {
  readonly phase: 'revoked';
  readonly input: z.infer<typeof referenceSchema>;
}

export type ScheduleHandoff = OpenHandoff | RevokedHandoff;

export class HandoffRecords {
  readonly #store: Store;
  readonly #records: Map<string, ScheduleHandoff>;
  readonly #ownerChanged: (taskId: string) => void;

  constructor(store: Store, ownerChanged: (taskId: string) => void) {
    this.#store = store;
    this.#ownerChanged = ownerChanged;
    this.#records = migrateProfileRows<ScheduleHandoff>(store, LEGACY_KEY, HANDOFF_ROW_PREFIX, {
      readRow: (raw, id) => {
        const record = readHandoff(raw);
        return record?.id === id ? record : null;
      },
      readLegacy: (value, preserve) => {
        const records = Array.isArray(value) ? value.map(readHandoff) : [null];
        if (records.includes(null)) preserve();
        return records.flatMap(record => (record ? [[record.id, record] as const] : []));
      },
    });
  }

  /** Of one server. */
  of(connectionId: string): readonly ScheduleHandoff[] {
    return [...this.#records.values()].filter(record => record.connectionId === connectionId);
  }

  save<Handoff extends ScheduleHandoff>(record: Handoff): Handoff {
    this.#store.setSetting(HANDOFF_ROW_PREFIX + record.id, record);
    this.#records.set(record.id, record);
    const { localTaskId } = record.input;
    if (localTaskId !== undefined) this.#ownerChanged(localTaskId);
    return record;
  }

  /** The server has told of the job. */
  seen(record: OpenHandoff, { id: jobId, revision, ownership }: ServerJob): ScheduleHandoff {
    const seen = { ...record, jobId, revision };
    if (ownership === 'revoked') return this.revoke(seen);
    return this.save({ ...seen, phase: ownership === 'server' ? 'active' : 'pending' });
  }

  revoke(record: ScheduleHandoff): RevokedHandoff {
    const { inputDigest: _, ...others } = record;
    const { requestId, localTaskId } = record.input;
    const input = {
      ...(requestId !== undefined && { requestId }),
      ...(localTaskId !== undefined && { localTaskId }),
    };
    return this.save({ ...others, phase: 'revoked', input });
  }

  forget(connectionId: string): void {
    const forgotten = this.of(connectionId);
    this.#store.atomic(() => {
      for (const { id } of forgotten) this.#store.deleteSetting(HANDOFF_ROW_PREFIX + id);
    });
    for (const { id, input } of forgotten) {
      this.#records.delete(id);
      if (input.localTaskId !== undefined) this.#ownerChanged(input.localTaskId);
    }
  }
}

function readHandoff(raw: unknown): ScheduleHandoff | null {
  const { data: record } = recordSchema.safeParse(raw);
  if (!record) return null;
  const { phase, inputDigest, ...others } = record;
  if (phase === 'revoked') {
    const { data: input } = referenceSchema.safeParse(record.input);
    return input ? { ...others, phase, input } : null;
  }
  // The earliest versions stored none.
  const draft = isRecord(record.input) ? { approvalMode: 'always', ...record.input } : null;
  const { data: input } = remoteJobDraftSchema.safeParse(draft);
  if (!input) return null;
  return { ...others, ...(inputDigest !== undefined && { inputDigest }), phase, input };
}
