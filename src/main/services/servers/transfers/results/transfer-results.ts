/**
 * Results of tasks on managed servers, on their way into the folders from which these began. The user
 * sees first what would change, and can put every file back afterwards. Edits of their own stay.
 */
import { lstat, readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { VerdalError } from '../../../../../domain/ports/port-errors.ts';
import {
  type ApplyOutcome,
  isApplicable,
  type RecoveryEntry,
  type ResultReview,
} from '../../../../../domain/servers/result-reviews.ts';
import { TRANSFER_FILES_MAX } from '../../../../../domain/servers/transfer-manifest.ts';
import { messageOf, ownValue } from '../../../../../shared/unknown-values.ts';
import { log } from '../../../log/log.ts';
import type { Store } from '../../../store/store.ts';
import { readStoredRows } from '../../../store/stored-rows.ts';
import { holdRoot, type StoredTransferGrant } from '../granted-folder.ts';
import type { ResultSource } from '../managed-transfers.ts';
import type { StagedBlocks } from '../staged-blocks.ts';
import { type ApplyJournal, ApplyJournals, type ApplyStep } from './apply-journals.ts';
import {
  type FileReplacer,
  OUTCOME_UNKNOWN,
  setAsidePrefix,
  type TransferMutation,
  witnessName,
} from './file-replacer.ts';
import { fileReplacer } from './platform-replacer.ts';
import { reviewResult, type StoredResultReview, storedReviewSchema } from './review-result.ts';

const SETTING = 'remoteResultReviews';

interface ResultGrants {
  /** Fails when the user has withdrawn the folder. */
  get(grantId: string): StoredTransferGrant;
  /** Does one thing with a folder at a time. */
  stage<Result>(grantId: string, work: () => Promise<Result>): Promise<Result>;
}

export interface TransferResultsOptions {
  readonly store: Store;
  readonly blocks: StagedBlocks;
  readonly journalFolder: string;
  readonly grants: ResultGrants;
  readonly now: () => number;
}

type StepOutcome = 'installed' | 'conflict' | 'unknown';

export class TransferResults {
  readonly #options: TransferResultsOptions;
  readonly #journals: ApplyJournals;
  readonly #reviews: Map<string, StoredResultReview>;

  constructor(options: TransferResultsOptions) {
    const { store, journalFolder, now } = options;
    this.#options = options;
    this.#journals = new ApplyJournals(store, journalFolder, now);
    const rows = readStoredRows(store, SETTING, storedReviewSchema, Number.POSITIVE_INFINITY);
    this.#reviews = new Map(rows.map(row => [row.public.id, row]));
  }

  /** Fetches what the task has made of the folder, and compares it. */
  stageResult(grantId: string, source: ResultSource): Promise<ResultReview> {
    const { grants, blocks } = this.#options;
    return grants.stage(grantId, async () => {
      const assertAllowed = () => grants.get(grantId);
      const review = await reviewResult(assertAllowed(), source, { blocks, assertAllowed });
      assertAllowed();
      this.#reviews.set(review.public.id, review);
      this.#save();
      return review.public;
    });
  }

  /** Brings the chosen files into the folder, each of them whole or not at all. */
  async apply(reviewId: string, paths: readonly string[]): Promise<ApplyOutcome> {
    const { grants } = this.#options;
    const { grantId } = this.#review(reviewId).public;
    return grants.stage(grantId, async () => {
      const review = this.#review(reviewId);
      if (review.public.state !== 'review') throw new VerdalError('result-review-already-applied');
      const grant = grants.get(grantId);
      if (grant.public.state !== 'published') throw new VerdalError('transfer-revoked');
      await assertUnmoved(grant);
      const steps = stepsOf(review, paths);
      const journal = await this.#journals.begin({ grantId, reviewId, steps });
      this.#setState(reviewId, 'applying');

      using replacer = fileReplacer();
      const outcomes: StepOutcome[] = [];
      for (const index of steps.keys()) {
        const outcome = await this.#change(replacer, journal, index, 'apply', false);
        await this.#journals.record(journal.id, index, outcome);
        outcomes.push(outcome);
      }
      const isComplete = outcomes.every(outcome => outcome === 'installed');
      await this.#journals.write({
        ...journal,
        state: isComplete ? 'complete' : 'recovery-required',
        steps: steps.map((step, index) => ({ ...step, phase: outcomes[index] ?? step.phase })),
      });
      if (outcomes.includes('conflict')) this.#setState(reviewId, 'conflict');
      else this.#setState(reviewId, isComplete ? 'applied' : 'review');
      return outcomeOf(journal.id, paths, outcomes);
    });
  }

  /** What was applied to folders of a server, and can be taken back. */
  async recovery(connectionId: string): Promise<readonly RecoveryEntry[]> {
    const entries: RecoveryEntry[] = [];
    for (const { id, grantId, state, steps } of await this.#journals.list()) {
      if (this.#grantOf(grantId)?.public.connectionId !== connectionId) continue;
      const phases = state === 'applying' ? [...(await this.#journals.phases(id)).values()] : [];
      const isOpen = phases.includes('conflict') || phases.includes('unknown');
      entries.push({
        id,
        state: isOpen ? 'recovery-required' : state,
        paths: steps.map(({ path }) => path),
      });
    }
    return entries;
  }

  /** Puts files back as they were before the result came, unless they have changed again since. */
  async recover(journalId: string, paths: readonly string[]): Promise<ApplyOutcome> {
    const { grants } = this.#options;
    const { grantId } = this.#journal(journalId);
    return grants.stage(grantId, async () => {
      const journal = this.#journal(journalId);
      assertDistinct(paths, 'invalid-recovery-selection');
      const indices = new Map(journal.steps.map(({ path }, index) => [path, index]));
      if (!paths.every(path => indices.has(path))) {
        throw new VerdalError('recovery-path-not-in-journal');
      }
      const grant = grants.get(grantId);
      await assertUnmoved(grant);
      const phases = await this.#journals.phases(journalId);
      using replacer = fileReplacer();
      const outcomes: StepOutcome[] = [];
      for (const path of paths) {
        const index = indices.get(path) ?? 0;
        const interrupted =
          phases.get(index) !== 'installed' ||
          (await isLeftAside(join(grant.root, path), witnessName(journalId, index)));
        outcomes.push(await this.#change(replacer, journal, index, 'recover', interrupted));
      }
      return outcomeOf(journalId, paths, outcomes);
    });
  }

  /** The contents that reviews still show or bring. */
  *liveDigests(isGranted: (grantId: string) => boolean): Generator<string> {
    for (const { public: review, result, desired } of this.#reviews.values()) {
      if (!isGranted(review.grantId)) continue;
      for (const { digest } of result.files) yield digest;
      for (const { base, local, remote } of review.files) {
        for (const digest of [base, local, remote]) if (digest !== null) yield digest;
      }
      for (const digest of Object.values(desired)) if (digest !== null) yield digest;
    }
  }

  /** Forgets the reviews of folders that are no longer known. */
  retain(isKnown: (grantId: string) => boolean): void {
    const before = this.#reviews.size;
    for (const [id, review] of this.#reviews) {
      if (!isKnown(review.public.grantId)) this.#reviews.delete(id);
    }
    if (this.#reviews.size !== before) this.#save();
  }

  clearJournals(isGranted: (grantId: string) => boolean): Promise<void> {
    return this.#journals.clear(isGranted);
  }

  async #change(
    replacer: FileReplacer,
    journal: ApplyJournal,
    index: number,
    operation: TransferMutation['operation'],
    interrupted: boolean,
  ): Promise<StepOutcome> {
    const { grants } = this.#options;
    try {
      const grant = grants.get(journal.grantId);
      const mutation = this.#mutation(grant, journal, index, operation);
      await replacer.mutate(
        { ...mutation, interrupted },
        {
          stillGranted: () => void grants.get(journal.grantId),
          onBackedUp: () => this.#journals.record(journal.id, index, 'backed-up'),
        },
      );
      return 'installed';
    } catch (error) {
      const reason = messageOf(error);
      log(`transfers: ${operation} ${journal.id} ${index}: ${reason}`);
      return reason.endsWith(OUTCOME_UNKNOWN) ? 'unknown' : 'conflict';
    }
  }

  #mutation(
    { root, rootDev, rootIno }: StoredTransferGrant,
    journal: ApplyJournal,
    index: number,
    operation: TransferMutation['operation'],
  ): Omit<TransferMutation, 'interrupted'> {
    const step = journal.steps[index];
    if (!step) throw new VerdalError('recovery-path-not-in-journal');
    const { path: relative, expected, desired, expectedExecutable, desiredExecutable } = step;
    const witness = witnessName(journal.id, index);
    const isApply = operation === 'apply';
    return {
      ...{ operation, root, rootDev, rootIno, relative, witness },
      ...{ expected, desired, expectedExecutable, desiredExecutable },
      blob: isApply && desired !== null ? this.#options.blocks.pathOf(desired) : null,
      backup: this.#journals.backupOf(journal, step),
      executable: (isApply ? desiredExecutable : expectedExecutable) ?? false,
    };
  }

  #grantOf(grantId: string): StoredTransferGrant | null {
    try {
      return this.#options.grants.get(grantId);
    } catch {
      return null;
    }
  }

  #review(id: string): StoredResultReview {
    const review = this.#reviews.get(id);
    if (review) return review;
    throw new VerdalError('result-review-not-found');
  }

  #journal(id: string): ApplyJournal {
    const journal = this.#journals.get(id);
    if (journal) return journal;
    throw new VerdalError('recovery-journal-not-found');
  }

  /** The folder may have been withdrawn meanwhile, and its reviews be gone. */
  #setState(id: string, state: ResultReview['state']): void {
    const review = this.#reviews.get(id);
    if (!review) return;
    this.#reviews.set(id, { ...review, public: { ...review.public, state } });
    this.#save();
  }

  #save(): void {
    this.#options.store.setSetting(SETTING, [...this.#reviews.values()]);
  }
}

function stepsOf(review: StoredResultReview, paths: readonly string[]): readonly ApplyStep[] {
  assertDistinct(paths, 'invalid-apply-selection');
  const files = new Map(review.public.files.map(file => [file.path, file]));
  return paths.map((path, index) => {
    const file = files.get(path);
    const desired = ownValue(review.desired, path);
    const desiredExecutable = ownValue(review.desiredExecutable, path);
    if (!file || !isApplicable(file) || desired === undefined || desiredExecutable === undefined) {
      throw new VerdalError('result-file-not-applicable');
    }
    const { local: expected, localExecutable: expectedExecutable } = file;
    return {
      ...{ path, expected, expectedExecutable, desired, desiredExecutable },
      ...{ backup: String(index), phase: 'intent' },
    };
  });
}

function assertDistinct(paths: readonly string[], code: string): void {
  if (paths.length > TRANSFER_FILES_MAX || new Set(paths).size < paths.length) {
    throw new VerdalError(code);
  }
}

async function assertUnmoved(grant: StoredTransferGrant): Promise<void> {
  await using _root = await holdRoot(grant);
}

/** Whether an earlier recovery has moved the result away, and was stopped before the old file came. */
async function isLeftAside(file: string, witness: string): Promise<boolean> {
  if (await lstat(file).catch(() => null)) return false;
  const names = await readdir(dirname(file)).catch(() => []);
  return names.some(name => name.startsWith(setAsidePrefix(witness)));
}

function outcomeOf(
  recoveryId: string,
  paths: readonly string[],
  outcomes: readonly StepOutcome[],
): ApplyOutcome {
  const those = (wanted: StepOutcome) => paths.filter((_, index) => outcomes[index] === wanted);
  return { applied: those('installed'), conflicts: those('conflict'), recoveryId };
}
