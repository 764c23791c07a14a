/** What the user has set in the search of a workspace. */
import type { WorkspaceTextQuery } from '../../../domain/ports/contracts/files.ts';

export interface TextSearchOptions extends WorkspaceTextQuery {
  /** The field for the replacement is open. */
  readonly replacing: boolean;
  readonly replacement: string;
  /** The fields that choose files are open. */
  readonly details: boolean;
}

export const TEXT_SEARCH_DEFAULTS: TextSearchOptions = {
  text: '',
  caseSensitive: false,
  wholeWord: false,
  regexp: false,
  replacing: false,
  replacement: '',
  details: false,
  include: '',
  exclude: '',
};
