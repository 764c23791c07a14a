/**
 * Gives every widget, recording and folder with a web page an address with a host of its own: there
 * it runs apart from the application and from all other previews.
 */
import { hash, randomBytes } from 'node:crypto';
import { realpath, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { FileAccess } from '../files/file-access.ts';
import { forbidden, streamChecked } from '../files/guarded-open.ts';
import { isInside } from '../files/paths.ts';
import { log } from '../log/log.ts';
import {
  PREVIEW_HEADERS,
  previewType,
  trustedHeaders,
  trustedType,
  WIDGET_HEADERS,
  wholeAnswer,
} from './preview-answers.ts';
import { isRecording, recordingAnswer } from './recording-answer.ts';
import { TokenTable } from './token-table.ts';
import { widgetDocument } from './widget-document.ts';

export const PREVIEW_SCHEME = 'tarn-preview';
export const PREVIEW_ROOTS_LIMIT = 128;
const RECORDINGS_LIMIT = 16;
export const WIDGETS_LIMIT = 64;
/** A server's file arrives whole, and is held in memory. */
export const REMOTE_PREVIEW_FILE_MAX = 32 * 1024 * 1024;

const TOKEN_BYTES = 24;
const WIDGET_FILE = 'widget.html';
const NO_PAGE = 'Preview requires an HTML file';

/** Null for a file that the server doesn't give. */
export type RemoteReader = (
  uri: string,
) => Promise<{ readonly bytes: Uint8Array<ArrayBuffer> } | null>;

interface RemoteFolder {
  readonly base: string;
  readonly read: RemoteReader;
}

interface PreviewRequest {
  readonly url: string;
  readonly headers?: Headers;
}

export class Previews {
  readonly #access: Pick<FileAccess, 'resolve'>;
  /** Real paths of folders. */
  readonly #roots = new TokenTable<string>(PREVIEW_ROOTS_LIMIT);
  readonly #remote = new TokenTable<RemoteFolder>(PREVIEW_ROOTS_LIMIT);
  readonly #trusted = new TokenTable<string>(PREVIEW_ROOTS_LIMIT);
  readonly #recordings = new TokenTable<string>(RECORDINGS_LIMIT);
  readonly #widgets = new TokenTable<Buffer<ArrayBuffer>>(WIDGETS_LIMIT);

  constructor(access: Pick<FileAccess, 'resolve'>) {
    this.#access = access;
  }

  /** The page may load whatever else lies in its folder and below. */
  async open(file: string): Promise<string> {
    const page = await this.#access.resolve(file);
    if (previewType(page) !== 'text/html' || !(await stat(page)).isFile()) throw new Error(NO_PAGE);
    return openFolder(this.#roots, dirname(page), basename(page));
  }

  /** The same for a page on a server: nothing of it is read from this computer. */
  openRemote(uri: string, read: RemoteReader): string {
    if (previewType(uri) !== 'text/html') throw new Error(NO_PAGE);
    const cut = uri.lastIndexOf('/');
    const base = uri.slice(0, cut);
    const token = this.#remote.find(folder => folder.base === base) ?? randomToken();
    this.#remote.put(token, { base, read });
    return previewUrl(token, uri.slice(cut + 1));
  }

  /** For a folder that the application itself has filled: it needs no grant. */
  openTrusted(folder: string, name: string): string {
    if (name === '' || basename(name) !== name) throw new Error('Preview requires a file name');
    return openFolder(this.#trusted, resolve(folder), name);
  }

  openRecording(folder: string, name: string): string {
    if (!isRecording(name) || basename(name) !== name) {
      throw new Error('Preview requires a recording');
    }
    return openFolder(this.#recordings, resolve(folder), name);
  }

  /** What is being played at this moment is not cut off. */
  revokeRecording(folder: string): void {
    const token = this.#recordings.find(held => held === resolve(folder));
    if (token !== undefined) this.#recordings.delete(token);
  }

  /** The same HTML has the same address, in every run. */
  openWidget(html: string): string {
    const token = hash('sha256', html, 'buffer').toString('hex', 0, TOKEN_BYTES);
    this.#widgets.put(token, this.#widgets.get(token) ?? widgetDocument(html));
    return previewUrl(token, WIDGET_FILE);
  }

  /** Whether the address leads into a folder of pages or documents that is still served. */
  owns(url: string): boolean {
    const { protocol, host = '' } = URL.parse(url) ?? {};
    const tables = [this.#roots, this.#remote, this.#trusted];
    return protocol === `${PREVIEW_SCHEME}:` && tables.some(table => table.get(host));
  }

  /**
   * Never fails: whatever can't be served is forbidden, without a word on why. `recordings` is for
   * the application's own windows alone.
   */
  async handle(request: PreviewRequest, { recordings = false } = {}): Promise<Response> {
    let asked = '';
    try {
      const { protocol, host: token, pathname } = new URL(request.url);
      asked = decodeURIComponent(pathname).replace(/^\//, '');
      if (protocol !== `${PREVIEW_SCHEME}:` || !isPlainPath(asked)) return forbidden();
      const answer =
        this.#widget(token, asked) ??
        (await this.#remoteFile(token, asked)) ??
        (recordings ? await this.#recording(token, asked, request.headers) : undefined) ??
        (await this.#trustedFile(token, asked)) ??
        (await this.#fileOfRoot(token, asked));
      return answer ?? forbidden();
    } catch (error) {
      log(`preview not served (${JSON.stringify(asked)}): ${messageOf(error)}`);
      return forbidden();
    }
  }

  #widget(token: string, asked: string): Response | undefined {
    const page = this.#widgets.get(token);
    return page && asked === WIDGET_FILE ? wholeAnswer(page, WIDGET_HEADERS) : undefined;
  }

  async #remoteFile(token: string, asked: string): Promise<Response | undefined> {
    const folder = this.#remote.get(token);
    const type = previewType(asked);
    const path = folder && pathOnServer(asked);
    if (!folder || !type || !path) return undefined;
    const file = await folder.read(`${folder.base}/${path}`);
    if (!file || file.bytes.length > REMOTE_PREVIEW_FILE_MAX) return undefined;
    this.#remote.touch(token);
    return wholeAnswer(file.bytes, { ...PREVIEW_HEADERS, 'Content-Type': type });
  }

  async #recording(token: string, asked: string, headers?: Headers): Promise<Response | undefined> {
    const file = isRecording(asked) && (await fileDirectlyIn(this.#recordings.get(token), asked));
    return file ? recordingAnswer(file, dirname(file), headers) : undefined;
  }

  async #trustedFile(token: string, asked: string): Promise<Response | undefined> {
    const type = trustedType(asked);
    const file = type && (await fileDirectlyIn(this.#trusted.get(token), asked));
    return file ? streamChecked(file, type, trustedHeaders(type), [dirname(file)]) : undefined;
  }

  async #fileOfRoot(token: string, asked: string): Promise<Response | undefined> {
    const root = this.#roots.get(token);
    // Its grant may be withdrawn by now, or a link on its way lead elsewhere.
    if (root === undefined || (await this.#access.resolve(root)) !== root) return undefined;
    const file = await this.#access.resolve(join(root, asked));
    const type = previewType(file);
    if (!type || !isInside(file, root)) return undefined;
    this.#roots.touch(token);
    return streamChecked(file, type, PREVIEW_HEADERS, [root]);
  }
}

/** A folder keeps its token, so that a second window doesn't break what the first one shows. */
function openFolder(table: TokenTable<string>, folder: string, name: string): string {
  const token = table.find(held => held === folder) ?? randomToken();
  table.put(token, folder);
  return previewUrl(token, name);
}

function randomToken(): string {
  return randomBytes(TOKEN_BYTES).toString('hex');
}

function previewUrl(token: string, name: string): string {
  return `${PREVIEW_SCHEME}://${token}/${encodeURIComponent(name)}`;
}

function isPlainPath(path: string): boolean {
  return path !== '' && !/[\\\0]/.test(path) && !path.split('/').includes('..');
}

/** The real path; nothing for a file that is missing, lies deeper or is a link that leads out. */
async function fileDirectlyIn(folder: string | undefined, name: string) {
  if (folder === undefined || name.includes('/')) return undefined;
  const [realFolder, file] = await Promise.all(
    [folder, join(folder, name)].map(path => realpath(path).catch(() => undefined)),
  );
  return file !== undefined && dirname(file) === realFolder ? file : undefined;
}

/**
 * Servers take a path in one spelling only. The page's own name comes in it already, while the
 * names in its links don't; an escape may hide a way up, so the path is checked once more.
 */
function pathOnServer(asked: string): string | undefined {
  const path = unescaped(asked);
  return isPlainPath(path) ? path.split('/').map(encodeURIComponent).join('/') : undefined;
}

/** A percent sign that begins no escape belongs to the name. */
function unescaped(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
