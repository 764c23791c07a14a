/**
 * Shows office documents without knowing their formats: the toolkit turns each version of a file,
 * once, into something that a window can show, and that is kept in a folder of ours.
 */
import { hash } from 'node:crypto';
import { lstat, mkdir, rm, stat, utimes } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { DocumentPreview } from '../../../../domain/documents/document-preview.ts';
import { lastSegment } from '../../../../domain/files/file-names.ts';
import { Limiter } from '../../../../shared/limiter.ts';
import { writeFileAtomic } from '../../../../shared/node/atomic-write.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { InFlight } from '../../../../shared/single-flight.ts';
import { attachmentFileName } from '../../attachments/attachment-file-name.ts';
import type { DocumentKit } from '../document-kit.ts';
import type { DocumentToolkit } from '../toolkit.ts';
import { PreviewCache } from './preview-cache.ts';
import { type RunPreview, runPreview } from './run-preview.ts';
import { holdsFile, readStoredPreview, writeStoredPreview } from './stored-preview.ts';
import {
  DETAIL_CHARS,
  type FailedPreview,
  failed,
  type MadePreview,
  readToolkitAnswer,
} from './toolkit-answer.ts';

const PREVIEW_MAX_BYTES = 200 * 1024 * 1024;
const PREVIEW_CONCURRENCY = 2;
const PREVIEW_COPY_NAME_CHARS = 200;
const KEY_DIGITS = 32;
const ERROR_LINES = 3;

const TOO_LARGE = { kind: 'none', reason: 'unsupported', detail: 'too large' } as const;

export interface DocumentPreviewsOptions {
  readonly toolkit: Pick<
    DocumentToolkit,
    'current' | 'status' | 'ensure' | 'prepareRoot' | 'previewsDir'
  >;
  /** The address of a file in a folder of ours. */
  readonly serve: (folder: string, name: string) => string;
  readonly log?: (line: string) => void;
  readonly run?: RunPreview;
}

export class DocumentPreviews {
  readonly #options: Required<DocumentPreviewsOptions>;
  readonly #previews: PreviewCache;
  readonly #copies: PreviewCache;
  readonly #renders = new InFlight<MadePreview | FailedPreview>();
  readonly #places = new Limiter(PREVIEW_CONCURRENCY);
  readonly #copying = new SerialQueue();

  constructor(options: DocumentPreviewsOptions) {
    this.#options = { log: () => {}, run: runPreview, ...options };
    const { previewsDir } = options.toolkit;
    this.#previews = new PreviewCache(previewsDir);
    // Apart from the previews, so that neither pushes out the other.
    this.#copies = new PreviewCache(`${previewsDir}-copies`);
  }

  /** The user must have access to the file: nothing here checks that. */
  async preview(file: string): Promise<DocumentPreview> {
    const { toolkit } = this.#options;
    // The user may have installed LibreOffice since, as a preview without it advises.
    if (toolkit.current()?.soffice === null) await toolkit.prepareRoot();
    const kit = toolkit.current();
    if (!kit) return this.#prepare();
    const status = await stat(file);
    if (!status.isFile()) return { kind: 'none', reason: 'unsupported' };
    if (status.size > PREVIEW_MAX_BYTES) return TOO_LARGE;
    const key = digestOf([kit.id, file, status.size, status.mtimeMs].join('\0'));
    return this.#previews.withCacheEntry(key, async folder => {
      const made = await this.#renders.run(key, () =>
        this.#places.run(() => this.#render(kit, file, folder)),
      );
      return this.#served(made, folder);
    });
  }

  /** For a file that lies elsewhere: its bytes become a file of ours, once for all that are the same. */
  async previewCopy(name: string, bytes: Uint8Array): Promise<DocumentPreview> {
    if (bytes.length > PREVIEW_MAX_BYTES) return TOO_LARGE;
    return this.#copies.withCacheEntry(digestOf(bytes), async folder => {
      const copy = join(folder, copyName(name));
      await this.#copying.run(folder, () => this.#copy(bytes, folder, copy));
      return this.preview(copy);
    });
  }

  #prepare(): DocumentPreview {
    const { toolkit } = this.#options;
    const state = toolkit.status();
    toolkit.ensure().catch(() => {});
    return state.kind === 'error'
      ? { kind: 'none', reason: 'unavailable', detail: state.message.slice(0, DETAIL_CHARS) }
      : { kind: 'none', reason: 'preparing' };
  }

  async #render(
    kit: DocumentKit,
    file: string,
    folder: string,
  ): Promise<MadePreview | FailedPreview> {
    const hasOffice = kit.soffice !== null;
    const stored = await readStoredPreview(folder, { hasOffice });
    if (stored) return stored;
    await rm(folder, { recursive: true, force: true });
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const made = await this.#make(kit, file, folder);
    if (isFailed(made)) {
      await rm(folder, { recursive: true, force: true });
      return made;
    }
    await writeStoredPreview(folder, made, { hasOffice });
    this.#previews.schedulePrune();
    return made;
  }

  async #make(kit: DocumentKit, file: string, folder: string) {
    const { run, log } = this.#options;
    const { code, stdout, stderr, timedOut } = await run(kit, file, folder);
    if (code !== 0) {
      const failure = failed(timedOut ? 'timed out' : lastWords(stderr.trim() || stdout.trim()));
      log(`documents: preview of ${basename(file)} failed: ${failure.detail}`);
      return failure;
    }
    const made = readToolkitAnswer(stdout, folder);
    const isThere = !('name' in made) || (await holdsFile(folder, made.name));
    return isThere ? made : failed('preview file missing');
  }

  #served(made: MadePreview | FailedPreview, folder: string): DocumentPreview {
    if (!('name' in made)) return made;
    const { name, ...preview } = made;
    return { ...preview, url: this.#options.serve(folder, name) };
  }

  /** A copy that is there stays untouched, so that its preview is found again. */
  async #copy(bytes: Uint8Array, folder: string, copy: string): Promise<void> {
    const there = await lstat(copy).catch(() => null);
    if (there?.isFile() && there.size === bytes.length) {
      const now = new Date();
      await utimes(folder, now, now).catch(() => {});
      return;
    }
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await writeFileAtomic(copy, bytes, { syncDirectory: false });
    this.#copies.schedulePrune();
  }
}

function isFailed(made: MadePreview | FailedPreview): made is FailedPreview {
  return made.kind === 'none' && made.reason === 'failed';
}

function digestOf(data: string | Uint8Array): string {
  return hash('sha256', data).slice(0, KEY_DIGITS);
}

function copyName(name: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no file name holds them
  const plain = lastSegment(name).replace(/[\u0000-\u001f<>:"|?*]/g, '_') || 'document';
  return attachmentFileName(plain, { maxChars: PREVIEW_COPY_NAME_CHARS, prefixBytes: 0 });
}

function lastWords(output: string): string {
  return output.split('\n').slice(-ERROR_LINES).join(' ').trim();
}
