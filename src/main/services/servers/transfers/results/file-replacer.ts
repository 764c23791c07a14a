/** One change of one file in the user's folder, as each system carries it out. */

export interface TransferMutation {
  readonly operation: 'apply' | 'recover';
  readonly root: string;
  /** The numbers of that folder on its disk. */
  readonly rootDev: string;
  readonly rootIno: string;
  /** The path of the file in it. */
  readonly relative: string;
  /** The file before and after the result was applied; null where there is none. */
  readonly expected: string | null;
  readonly desired: string | null;
  readonly expectedExecutable: boolean | null;
  readonly desiredExecutable: boolean | null;
  /** Where the new content lies. */
  readonly blob: string | null;
  /** Where the old content goes. */
  readonly backup: string;
  /** The name under which the old file stays beside the new one. */
  readonly witness: string;
  readonly executable: boolean;
  /** A change or its recovery was cut short, which may have left no file at all. */
  readonly interrupted: boolean;
}

export interface MutationChecks {
  /** Fails when the user has withdrawn the folder. */
  readonly stillGranted: () => void;
  /** The old file is safe, and the new one about to come. */
  readonly onBackedUp: () => Promise<void>;
}

/**
 * Changes a file only when it is what it was expected to be. A failure leaves it as it was, unless its
 * code ends with `OUTCOME_UNKNOWN`.
 */
export interface FileReplacer extends Disposable {
  mutate(mutation: TransferMutation, checks: MutationChecks): Promise<void>;
}

export const OUTCOME_UNKNOWN = '-outcome-unknown';

const WITNESS = '.tarn-old-';
const RECOVERED_RESULT = '.tarn-recovered-result-';

export function witnessName(journalId: string, index: number): string {
  return `${WITNESS}${journalId}-${index}`;
}

/** Begins the names under which recovery keeps what a change had brought. */
export function setAsidePrefix(witness: string): string {
  return `${RECOVERED_RESULT}${witness.slice(WITNESS.length)}-`;
}
