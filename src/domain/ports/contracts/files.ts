import type { AttachmentRef } from '../../../shared/attachments.ts';
import type { DocumentPreview } from '../../documents/document-preview.ts';
import type {
  FoundFile,
  ListingEntry,
  TextRead,
  WorkFolderListing,
} from '../../files/file-listings.ts';
import type { ReplaceResult, TextSearchResult } from '../../search/text-matches.ts';
import type { TextQuery } from '../../search/text-query.ts';

export interface FilesContract {
  showInFolder(path: string): void;
  copyFile(path: string): void;
  /** False where nothing opened it. */
  open(path: string): boolean;
  workFolder(chatId: string): WorkFolderListing;
  workFolderPath(chatId: string): string;
  openWorkFolder(chatId: string): boolean;
  list(path: string): readonly ListingEntry[];
  find(path: string, query: string): readonly FoundFile[];
  read(path: string): TextRead;
  searchText(path: string, query: WorkspaceTextQuery): TextSearchResult;
  replaceText(
    path: string,
    query: WorkspaceTextQuery,
    replacement: string,
    files: readonly string[],
  ): ReplaceResult;
  write(path: string, text: string): void;
  /** Where the entry is now. */
  rename(path: string, name: string): string;
  move(path: string, folder: string): string;
  remove(path: string): 'trash' | 'deleted';
  attachPath(path: string): readonly AttachmentRef[];
  /** Where the copy was saved; null when the user chose no place. */
  saveCopy(path: string): string | null;
  saveText(name: string, text: string): string | null;
  /** The address at which a frame shows a web page with the files beside it, or a PDF file. */
  previewUrl(path: string): string;
  /** Made of an office document, whose format no page knows. */
  documentPreview(path: string): DocumentPreview;
  widgetUrl(html: string): string;
}

export interface WorkspaceTextQuery extends TextQuery {
  /** Globs with commas between them. */
  readonly include: string;
  readonly exclude: string;
}
