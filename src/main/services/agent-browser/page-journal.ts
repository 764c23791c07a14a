/** What the console of a page said and what the page asked the network for, since it has loaded. */
import { isRecord } from '../../../shared/unknown-values.ts';
import { redactSecrets } from '../log/secrets.ts';
import { maskedBeginning } from './masked-text.ts';
import { textOf } from './protocol-calls.ts';

const ENTRIES_MAX = 200;
const ENTRY_TEXT_MAX = 2000;
const PROBLEM_LEVELS: readonly string[] = ['error', 'warning', 'assert'];
/** Of other schemes an address can hold the whole document. */
const LISTED_SCHEMES: readonly string[] = ['http:', 'https:', 'ws:', 'wss:'];

type Fields = Readonly<Record<string, unknown>>;

interface ConsoleEntry {
  readonly level: string;
  readonly text: string;
}

interface NetworkEntry {
  readonly method: string;
  readonly url: string;
  readonly type: string;
  readonly status: number | null;
  readonly error: string | null;
}

export class PageJournal {
  readonly #console: ConsoleEntry[] = [];
  readonly #network = new Map<string, NetworkEntry>();

  /** Takes an event of the protocol; most say nothing that is kept here. */
  readonly add = (method: string, params: Fields): void => {
    switch (method) {
      case 'Runtime.consoleAPICalled':
        this.note(textOf(params.type, 'log'), argumentsText(params.args));
        break;
      case 'Runtime.exceptionThrown':
        this.note('error', exceptionText(params.exceptionDetails, 'Uncaught exception'));
        break;
      case 'Log.entryAdded':
        this.#addLogEntry(fieldsOf(params.entry));
        break;
      case 'Network.requestWillBeSent':
        this.#addRequest(textOf(params.requestId), params);
        break;
      case 'Network.responseReceived':
        this.#update(params, { status: Number(fieldsOf(params.response).status ?? 0) });
        break;
      case 'Network.loadingFailed':
        this.#update(params, { error: textOf(params.errorText) || 'failed' });
        break;
      case 'Page.frameNavigated':
        if (fieldsOf(params.frame).parentId === undefined) {
          this.#beginDocument(params.type === 'BackForwardCacheRestore');
        }
    }
  };

  note(level: string, text: string): void {
    this.#console.push({ level, text: maskedBeginning(text, ENTRY_TEXT_MAX) });
    if (this.#console.length > ENTRIES_MAX) this.#console.shift();
  }

  consoleText(onlyErrors = false): string {
    const entries = this.#console.filter(
      ({ level }) => !onlyErrors || PROBLEM_LEVELS.includes(level),
    );
    if (entries.length > 0)
      return entries.map(({ level, text }) => `[${level}] ${text}`).join('\n');
    return onlyErrors ? 'No errors or warnings in the console.' : 'The console is empty.';
  }

  networkText(onlyFailed = false): string {
    const entries = this.#network
      .values()
      .filter(({ error, status }) => !onlyFailed || error !== null || (status ?? 0) >= 400)
      .toArray();
    if (entries.length > 0) return entries.map(requestLine).join('\n');
    return onlyFailed ? 'No failed requests.' : 'No requests.';
  }

  #addLogEntry({ level, text, url }: Fields): void {
    const from = textOf(url);
    this.note(textOf(level, 'info'), `${textOf(text)}${from && ` (${listedUrl(from)})`}`);
  }

  /** A redirected request keeps its place and tells where it went last. */
  #addRequest(id: string, { request, type }: Fields): void {
    const { method, url } = fieldsOf(request);
    this.#network.set(id, {
      method: textOf(method, 'GET'),
      url: listedUrl(textOf(url)),
      type: textOf(type),
      status: null,
      error: null,
    });
    const [oldest] = this.#network.keys();
    if (oldest !== undefined && this.#network.size > ENTRIES_MAX) this.#network.delete(oldest);
  }

  #update({ requestId }: Fields, change: Partial<NetworkEntry>): void {
    const id = textOf(requestId);
    const entry = this.#network.get(id);
    if (entry) this.#network.set(id, { ...entry, ...change });
  }

  /** Only the request for the new document stays: it came before. One that was kept needed none. */
  #beginDocument(wasKept: boolean): void {
    const request = [...this.#network].findLast(([, { type }]) => type === 'Document' && !wasKept);
    this.#console.length = 0;
    this.#network.clear();
    if (request) this.#network.set(...request);
  }
}

/** An address without what it carries: the names in its query, never their values. */
export function listedUrl(address: string): string {
  const url = URL.parse(address);
  if (!url) return '(invalid URL)';
  if (!LISTED_SCHEMES.includes(url.protocol)) return `${url.protocol}…`;
  const names = [...url.searchParams.keys()].map(name => `${name}=…`);
  const query = names.length > 0 ? `?${names.join('&')}` : '';
  return redactSecrets(`${url.origin}${url.pathname}${query}`);
}

/** What a page threw, as it describes it. */
export function exceptionText(details: unknown, fallback: string): string {
  const { exception, text } = fieldsOf(details);
  return textOf(fieldsOf(exception).description) || textOf(text) || fallback;
}

function argumentsText(args: unknown): string {
  if (!Array.isArray(args)) return '';
  return args
    .map(fieldsOf)
    .map(({ value, description }) => {
      if (value === undefined) return textOf(description);
      return typeof value === 'string' ? value : JSON.stringify(value);
    })
    .join(' ');
}

function requestLine({ method, url, status, error, type }: NetworkEntry): string {
  return `${method} ${url} → ${error ?? status ?? 'pending'}${type && ` (${type})`}`;
}

function fieldsOf(value: unknown): Fields {
  return isRecord(value) ? value : {};
}
