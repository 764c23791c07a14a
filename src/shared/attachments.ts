/** Files that a user adds to a message: their limits, and how a batch of them is taken in. */
export const MESSAGE_ATTACHMENTS_MAX = 32;
/** A batch holds no more than a message could take. */
export const ATTACH_FILES_MAX = MESSAGE_ATTACHMENTS_MAX;
/** The largest file without a place on disk that a page hands over. */
export const ATTACH_BYTES_MAX = 20 * 1024 * 1024;
/** What such files may weigh together in one batch. */
export const ATTACH_BATCH_BYTES_MAX = 100 * 1024 * 1024;
/** The largest file that a message can carry, wherever it comes from. */
export const ATTACH_REGISTERED_BYTES_MAX = 50 * 1024 * 1024;

/** What a page holds of an attached file and sends back with the message. */
export interface AttachmentRef {
  readonly id: string;
  readonly name: string;
  readonly kind: 'image' | 'file';
  readonly size: number;
  /** A small picture as a data address, for images. */
  readonly preview?: string;
}

/** A file on disk, or one that only the page has. */
export type AttachItem =
  { readonly path: string } | { readonly name: string; readonly bytes: Uint8Array };

export function isImageName(name: string): boolean {
  return /\.(png|jpe?g|gif|webp)$/i.test(name);
}

type SizedFile = Pick<File, 'name' | 'size'>;

/** The files of one batch; warns of those that are over its limit. */
export function attachmentBatch<Item>(files: readonly Item[]): readonly Item[] {
  const left = files.length - ATTACH_FILES_MAX;
  if (left > 0) {
    console.warn(`tarn: ${left} file(s) over the limit of ${ATTACH_FILES_MAX} are not attached`);
  }
  return files.slice(0, ATTACH_FILES_MAX);
}

function canUploadAttachment(file: SizedFile): boolean {
  if (file.size === 0) return refuse(file, 'the file is empty');
  if (file.size > ATTACH_BYTES_MAX) {
    return refuse(file, `${file.size} bytes, over the ${ATTACH_BYTES_MAX}-byte limit`);
  }
  return true;
}

/** Says for each file of one batch whether it still fits; only those that do count. */
export function uploadBudget(): (file: SizedFile) => boolean {
  let admitted = 0;
  return file => {
    if (!canUploadAttachment(file)) return false;
    if (admitted + file.size > ATTACH_BATCH_BYTES_MAX) {
      return refuse(file, `the files together are over the ${ATTACH_BATCH_BYTES_MAX}-byte limit`);
    }
    admitted += file.size;
    return true;
  };
}

function refuse(file: SizedFile, reason: string): false {
  console.warn(`tarn: «${file.name || 'pasted file'}» is not attached (${reason})`);
  return false;
}

export interface CollectOptions<Result> {
  /** Results that stand before those of the files. */
  readonly accepted?: readonly Result[];
  /** Throws when the work must end. */
  readonly assertActive?: () => void;
  readonly onFailure: (error: unknown) => void;
}

/** Attaches one file after another; a file that fails is lost alone, unless nothing else is left. */
export async function collectAttachments<Item, Result>(
  files: readonly Item[],
  attach: (file: Item) => Promise<readonly Result[]>,
  { accepted = [], assertActive = () => {}, onFailure }: CollectOptions<Result>,
): Promise<readonly Result[]> {
  const results = [...accepted];
  const failures: unknown[] = [];
  for (const file of files) {
    assertActive();
    try {
      results.push(...(await attach(file)));
    } catch (error) {
      failures.push(error);
      onFailure(error);
    }
  }
  if (results.length === 0 && failures.length > 0) throw failures[0];
  assertActive();
  return results;
}
