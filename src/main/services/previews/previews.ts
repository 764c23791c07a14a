/**
 * Gives every widget, and every folder with a web page, an address with a host of its own: there it
 * runs apart from the application and from all other previews.
 */
import { createHash, randomBytes } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { messageOf } from '../../../shared/message-of.ts';
import type { FileAccess } from '../files/file-access.ts';
import { forbidden, streamChecked } from '../files/guarded-open.ts';
import { isInside } from '../files/paths.ts';
import { log } from '../log.ts';
import { PREVIEW_HEADERS, previewType, WIDGET_HEADERS } from './preview-answers.ts';
import { TokenTable } from './token-table.ts';
import { widgetDocument } from './widget-document.ts';

export const PREVIEW_SCHEME = 'tarn-preview';
export const PREVIEW_ROOTS_LIMIT = 128;
export const WIDGETS_LIMIT = 64;

const TOKEN_BYTES = 24;
const WIDGET_FILE = 'widget.html';

export class Previews {
  readonly #access: Pick<FileAccess, 'resolve'>;
  /** Real paths of folders. */
  readonly #roots = new TokenTable<string>(PREVIEW_ROOTS_LIMIT);
  readonly #widgets = new TokenTable<Buffer<ArrayBuffer>>(WIDGETS_LIMIT);

  constructor(access: Pick<FileAccess, 'resolve'>) {
    this.#access = access;
  }

  /** The page may load whatever else lies in its folder and below. */
  async open(file: string): Promise<string> {
    const page = await this.#access.resolve(file);
    if (previewType(page) !== 'text/html' || !(await stat(page)).isFile()) {
      throw new Error('Preview requires an HTML file');
    }
    const root = dirname(page);
    const token = this.#roots.tokenOf(root) ?? randomBytes(TOKEN_BYTES).toString('hex');
    this.#roots.put(token, root);
    return previewUrl(token, basename(page));
  }

  /** The same HTML has the same address, in every run. */
  openWidget(html: string): string {
    const token = createHash('sha256').update(html).digest().toString('hex', 0, TOKEN_BYTES);
    this.#widgets.put(token, this.#widgets.get(token) ?? widgetDocument(html));
    return previewUrl(token, WIDGET_FILE);
  }

  /** Never fails: whatever can't be served is forbidden, without a word on why. */
  async handle(request: Pick<Request, 'url'>): Promise<Response> {
    let asked = '';
    try {
      const { protocol, host, pathname } = new URL(request.url);
      asked = decodeURIComponent(pathname).replace(/^\//, '');
      if (protocol !== `${PREVIEW_SCHEME}:` || !isPlainPath(asked)) return forbidden();
      return this.#widget(host, asked) ?? (await this.#fileOfRoot(host, asked));
    } catch (error) {
      log(`preview not served (${JSON.stringify(asked)}): ${messageOf(error)}`);
      return forbidden();
    }
  }

  #widget(token: string, asked: string): Response | undefined {
    const page = this.#widgets.get(token);
    if (!page || asked !== WIDGET_FILE) return undefined;
    const headers = { ...WIDGET_HEADERS, 'Content-Length': String(page.length) };
    return new Response(page, { headers });
  }

  async #fileOfRoot(token: string, asked: string): Promise<Response> {
    const root = this.#roots.get(token);
    // Its grant may be withdrawn by now, or a link on its way lead elsewhere.
    if (root === undefined || (await this.#access.resolve(root)) !== root) return forbidden();
    const file = await this.#access.resolve(join(root, asked));
    const type = previewType(file);
    if (!type || !isInside(file, root)) return forbidden();
    this.#roots.touch(token);
    return streamChecked(file, type, PREVIEW_HEADERS, [root]);
  }
}

function previewUrl(token: string, name: string): string {
  return `${PREVIEW_SCHEME}://${token}/${encodeURIComponent(name)}`;
}

function isPlainPath(path: string): boolean {
  return path !== '' && !/[\\\0]/.test(path) && !path.split('/').includes('..');
}
