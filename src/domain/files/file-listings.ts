/** What the file view reads of folders and files. */

export interface ListingEntry {
  readonly name: string;
  readonly path: string;
  readonly kind: 'dir' | 'file';
  readonly size: number;
  /** Only on the last entry of a folder that holds more than are listed. */
  readonly truncated?: true;
  /** The project leaves it out of its history; only servers tell. */
  readonly ignored?: true;
}

export interface FoundFile {
  readonly path: string;
  /** Below the searched folder, with "/" between the names. */
  readonly rel: string;
}

export type TextRead =
  | { readonly kind: 'binary'; readonly size: number }
  | {
      readonly kind: 'text';
      readonly text: string;
      readonly size: number;
      readonly truncated: boolean;
    };

/** Nothing of the file is missing: it can be edited and written again. */
export function isWholeText(
  content: TextRead,
): content is Extract<TextRead, { readonly kind: 'text' }> {
  return content.kind === 'text' && !content.truncated;
}

export interface WorkFile {
  readonly path: string;
  /** Below the listed folder, with "/" between the names. */
  readonly rel: string;
  readonly size: number;
  /** Milliseconds since 1970. */
  readonly modifiedAt: number;
}

/** The folder of its own that a chat has for what the agent makes. */
export interface WorkFolderListing {
  readonly path: string;
  readonly files: readonly WorkFile[];
  /** There are more files than are listed. */
  readonly truncated: boolean;
}
