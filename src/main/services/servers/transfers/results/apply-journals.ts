/**
 * What is written down before and while a result comes into the user's folder, so that every file can
 * be put back, also after the application was stopped in the middle.
 */
import { randomBytes } from 'node:crypto';
import { mkdir, open, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import {
  transferDigestSchema,
  transferIdSchema,
  transferPathSchema,
} from '../../../../../domain/servers/transfer-manifest.ts';
import { writeFileAtomic } from '../../../../../shared/node/atomic-write.ts';
import { tolerateMissing } from '../../../../../shared/node/file-errors.ts';
import type { Store } from '../../../store/store.ts';

const SETTING_PREFIX = 'remoteApplyJournal:';
const KEPT_MS = 30 * 24 * 60 * 60_000;
const JOURNAL_ID = /^ap_[0-9a-f]{32}$/;

const phaseSchema = z.enum(['intent', 'backed-up', 'installed', 'unknown', 'conflict']);
export type ApplyPhase = z.infer<typeof phaseSchema>;

/** A file before and after its change; null where there is none. */
const applyStepSchema = z
  .strictObject({
    path: transferPathSchema,
    expected: transferDigestSchema.nullable(),
    desired: transferDigestSchema.nullable(),
    expectedExecutable: z.boolean().nullable(),
    desiredExecutable: z.boolean().nullable(),
    /** The name of the old file's copy beside the journal. */
    backup: z.string().regex(/^\d+$/),
    phase: phaseSchema,
  })
  .readonly();
export type ApplyStep = z.infer<typeof applyStepSchema>;

const applyJournalSchema = z
  .strictObject({
    id: z.string().regex(JOURNAL_ID),
    grantId: transferIdSchema,
    reviewId: transferIdSchema,
    createdAt: z.int(),
    state: z.enum(['applying', 'complete', 'recovery-required']),
    steps: z.array(applyStepSchema).readonly(),
  })
  .readonly();
export type ApplyJournal = z.infer<typeof applyJournalSchema>;

export class ApplyJournals {
  readonly #store: Store;
  readonly #folder: string;
  readonly #now: () => number;

  constructor(store: Store, folder: string, now: () => number) {
    this.#store = store;
    this.#folder = folder;
    this.#now = now;
  }

  async begin(review: Pick<ApplyJournal, 'grantId' | 'reviewId' | 'steps'>): Promise<ApplyJournal> {
    const id = `ap_${randomBytes(16).toString('hex')}`;
    await mkdir(join(this.#folder, id), { recursive: true, mode: 0o700 });
    const journal = { ...review, id, createdAt: this.#now(), state: 'applying' } as const;
    await this.write(journal);
    return journal;
  }

  async write(journal: ApplyJournal): Promise<void> {
    await writeFileAtomic(join(this.#folder, journal.id, 'journal.json'), JSON.stringify(journal));
    this.#store.setSetting(SETTING_PREFIX + journal.id, journal);
  }

  /** On the disk once it settles. */
  async record(journalId: string, index: number, phase: ApplyPhase): Promise<void> {
    await using log = await open(this.#logOf(journalId), 'a', 0o600);
    await log.writeFile(`${index} ${phase}\n`);
    await log.sync();
  }

  /** What each step has come to, as far as it was recorded. */
  async phases(journalId: string): Promise<ReadonlyMap<number, ApplyPhase>> {
    const text = (await readFile(this.#logOf(journalId), 'utf8').catch(tolerateMissing)) ?? '';
    const lines = [...text.matchAll(/^(\d+) ([a-z-]+)\n/gm)];
    return new Map(
      lines.flatMap(([, index, word]) => {
        const phase = phaseSchema.safeParse(word).data;
        return phase ? [[Number(index), phase]] : [];
      }),
    );
  }

  get(id: string): ApplyJournal | null {
    if (!JOURNAL_ID.test(id)) return null;
    const stored = this.#store.getSetting(SETTING_PREFIX + id, null);
    const journal = applyJournalSchema.safeParse(stored).data;
    return journal?.id === id ? journal : null;
  }

  /** The newest first. */
  async list(): Promise<readonly ApplyJournal[]> {
    const names = (await readdir(this.#folder).catch(tolerateMissing)) ?? [];
    return names
      .flatMap(name => this.get(name) ?? [])
      .sort((one, other) => other.createdAt - one.createdAt);
  }

  backupOf({ id }: ApplyJournal, { backup }: ApplyStep): string {
    return join(this.#folder, id, backup);
  }

  /** Removes those that are too old, or whose folder the user has withdrawn. */
  async clear(isGranted: (grantId: string) => boolean): Promise<void> {
    const names = (await readdir(this.#folder).catch(tolerateMissing)) ?? [];
    for (const id of names.filter(name => JOURNAL_ID.test(name))) {
      const journal = this.get(id);
      const isKept = journal && isGranted(journal.grantId);
      if (isKept && this.#now() - journal.createdAt < KEPT_MS) continue;
      await rm(join(this.#folder, id), { recursive: true, force: true, maxRetries: 3 });
      this.#store.deleteSetting(SETTING_PREFIX + id);
    }
  }

  #logOf(journalId: string): string {
    return join(this.#folder, journalId, 'steps.log');
  }
}
