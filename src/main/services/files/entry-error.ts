/** Why a file or folder cannot be renamed, moved or deleted; nothing has changed then. */
export type EntryProblem =
  | 'file-entry-protected'
  | 'file-entry-missing'
  | 'file-entry-exists'
  | 'file-entry-name-invalid'
  | 'file-entry-into-itself';

export class EntryError extends Error {
  override readonly name = 'EntryError';

  constructor(problem: EntryProblem) {
    super(problem);
  }
}
