/**
 * The files that the user gave to messages. Pages only hold their ids, so a page can never make the
 * application read a file that nobody attached.
 */
import { randomBytes } from 'node:crypto';
import { basename, isAbsolute } from 'node:path';
import {
  ATTACH_FILES_MAX,
  ATTACH_REGISTERED_BYTES_MAX,
  type AttachmentRef,
  isImageName,
} from '../../../shared/attachments.ts';
import { openChosen } from '../files/chosen-paths.ts';
import { openedPlace, pathOfOpened } from '../files/held-folder.ts';
import { attachmentFileName } from './attachment-file-name.ts';
import { keepPastedCopy, sweepPastedCopies } from './pasted-copies.ts';
import { fileIdentity } from './registered-file.ts';

const ATTACHMENT_REGISTRY_LIMIT = 5000;
const PASTED_MAX_AGE_MS = 30 * 24 * 60 * 60 * 1000;
const ID_BYTES = 9;

export interface RegisteredAttachment extends AttachmentRef {
  /** Where the file lies on this computer. */
  readonly path: string;
  /** Tells whether the file at the path is still the one that was attached. */
  readonly identity: string;
  /** Where it really was then; unknown for what was pasted. */
  readonly place?: string;
}

/** A small picture of an image file as a data address; null when there is none. */
export type Thumbnail = (path: string) => Promise<string | null | undefined>;

export interface RegistryOptions {
  readonly registry?: number;
  readonly pastedMaxAgeMs?: number;
  readonly log?: (text: string) => void;
  /** The folders in which agents work: a link there takes no attachment out of them. */
  readonly roots?: () => Promise<readonly string[]>;
}

export class AttachmentRegistry {
  /** Settles when the pasted copies of long ago are gone. */
  readonly cleaned: Promise<void>;
  readonly #pastedFolder: string;
  readonly #thumbnail: Thumbnail | undefined;
  readonly #limit: number;
  readonly #roots: () => Promise<readonly string[]>;
  /** The oldest first. */
  readonly #items = new Map<string, RegisteredAttachment>();

  constructor(
    pastedFolder: string,
    thumbnail?: Thumbnail,
    {
      registry = ATTACHMENT_REGISTRY_LIMIT,
      pastedMaxAgeMs = PASTED_MAX_AGE_MS,
      log = () => {},
      roots = async () => [],
    }: RegistryOptions = {},
  ) {
    this.#pastedFolder = pastedFolder;
    this.#thumbnail = thumbnail;
    this.#limit = registry;
    this.#roots = roots;
    this.cleaned = sweepPastedCopies(pastedFolder, Date.now() - pastedMaxAgeMs, log);
  }

  /** Leaves out whatever is no file that a message can carry. */
  async fromPaths(paths: readonly string[]): Promise<readonly AttachmentRef[]> {
    const refs: AttachmentRef[] = [];
    const roots = await this.#roots();
    for (const path of paths.slice(0, ATTACH_FILES_MAX)) {
      if (!isAbsolute(path)) continue;
      const opened = await openChosen(path, roots);
      if (!opened) continue;
      const { stat } = opened;
      // Open until its picture is made: another file may take the path.
      await using handle = opened.handle;
      if (!stat.isFile() || stat.size > ATTACH_REGISTERED_BYTES_MAX) continue;
      const name = basename(path);
      const size = Number(stat.size);
      const place = await openedPlace(handle, path);
      const file = { name, kind: kindOf(name), size, path, identity: fileIdentity(stat), place };
      refs.push(await this.#register(file, pathOfOpened(handle, path)));
    }
    return refs;
  }

  /** Null for content that is empty or too large. */
  async fromBytes(name: string, bytes: Uint8Array): Promise<AttachmentRef | null> {
    if (bytes.length === 0 || bytes.length > ATTACH_REGISTERED_BYTES_MAX) return null;
    const safeName = attachmentFileName(name);
    const copy = await keepPastedCopy(this.#pastedFolder, safeName, bytes);
    return this.#register({ name: safeName, kind: kindOf(name), size: bytes.length, ...copy });
  }

  resolve(id: string): RegisteredAttachment | null {
    return this.#items.get(id) ?? null;
  }

  async #register(
    file: Omit<RegisteredAttachment, 'id' | 'preview'>,
    pictured = file.path,
  ): Promise<AttachmentRef> {
    const preview = file.kind === 'image' ? await this.#previewOf(pictured) : null;
    const id = `att_${randomBytes(ID_BYTES).toString('base64url')}`;
    const { name, kind, size } = file;
    const ref: AttachmentRef = { id, name, kind, size, ...(preview && { preview }) };
    this.#items.set(id, { ...file, ...ref });
    for (const oldest of this.#items.keys()) {
      if (this.#items.size <= this.#limit) break;
      this.#items.delete(oldest);
    }
    return ref;
  }

  /** A file that can't be drawn is attached all the same. */
  async #previewOf(path: string): Promise<string | null> {
    try {
      return (await this.#thumbnail?.(path)) || null;
    } catch {
      return null;
    }
  }
}

function kindOf(name: string): AttachmentRef['kind'] {
  return isImageName(name) ? 'image' : 'file';
}
