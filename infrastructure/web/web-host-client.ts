/**
 * The road from a page in a browser to the application that its host runs: the same ports that the
 * bridge of a desktop window has, over one socket. Files travel beside it.
 */
import {
  checkAttachmentList,
  uploadFiles,
  wrapRemotePort,
} from '../../src/application/ports/distant-ports.ts';
import { hostSupportsChatStart } from '../../src/domain/computers/chat-start.ts';
import { VerdalError } from '../../src/domain/ports/port-errors.ts';
import type { AttachmentRef } from '../../src/shared/attachments.ts';
import { backoffMs } from '../../src/shared/backoff.ts';
import { Emitter, reporting } from '../../src/shared/emitter.ts';
import type { PortEvent } from '../../src/shared/ipc.ts';
import { buildPortsApi, type PortsApi } from '../../src/shared/ports-api.ts';
import {
  type HostRequest,
  WEB_HOST_PATHS,
  WEB_SESSION_HEADER,
} from '../../src/shared/web-host/web-host-protocol.ts';
import { HostCalls } from './host-calls.ts';
import { HostConnection, type IncomingFrame } from './host-connection.ts';

const TICKET_TIMEOUT_MS = 75_000;
const HANDSHAKE_TIMEOUT_MS = 3000;
const FILE_ADDRESS = /^tarn-(file|preview):\/\/(.+)$/s;

export interface WebHostOptions {
  /** Gives the address of the next socket. */
  readonly connect: (signal: AbortSignal) => Promise<string>;
  readonly onRequest: (request: HostRequest) => void;
  readonly pickFiles?: (imagesOnly: unknown) => Promise<readonly File[]>;
  readonly WebSocket?: typeof WebSocket;
  readonly fetch?: typeof fetch;
  readonly retryMs?: (attempt: number) => number;
  readonly ticketTimeoutMs?: number;
  readonly handshakeTimeoutMs?: number;
}

export interface WebHostClient extends PortsApi {
  /** Of the application that the host runs; null until it is known. */
  version(): string | null;
  /** Where the host has a file that the application names; null for other addresses. */
  fileUrl(url: string): string | null;
  downloadUrl(id: string): string | null;
  notificationClicked(id: string): void;
  setVisible(visible: boolean): void;
  declineConsent(id: string): void;
  /** The connection is back after a drop: events were lost. */
  onResumed(listener: () => void): () => void;
  close(): void;
}

/** The host's leave to use its files, for as long as the connection lasts. */
interface HostSession {
  readonly token: string;
  readonly base: string;
}

/** Begins to connect at once. */
export function createWebHostClient(options: WebHostOptions): WebHostClient {
  const { onRequest, pickFiles } = options;
  const fetchFile = options.fetch ?? fetch.bind(globalThis);
  const events = new Emitter<PortEvent>(reporting('port event listener failed'));
  const resumes = new Emitter<void>(reporting('resume listener failed'));
  const uploads = new AbortController();
  const declined: string[] = [];
  let session: HostSession | null = null;
  let sessionWaiter = nextSession();
  let version: string | null = null;
  let features: readonly unknown[] = [];
  let wasConnected = false;
  let isVisible = false;
  let isClosed = false;

  const connection = new HostConnection({
    connect: options.connect,
    WebSocket: options.WebSocket ?? WebSocket,
    retryMs: options.retryMs ?? (attempt => backoffMs(attempt, 500, 30_000)),
    ticketTimeoutMs: options.ticketTimeoutMs ?? TICKET_TIMEOUT_MS,
    handshakeTimeoutMs: options.handshakeTimeoutMs ?? HANDSHAKE_TIMEOUT_MS,
    onFrame: receive,
    onDrop() {
      if (session) sessionWaiter = nextSession();
      session = null;
      calls.dropped();
    },
  });
  const calls = new HostCalls(
    frame => connection.send(frame),
    method =>
      method === 'agent.startChat' && !canStartChat()
        ? new VerdalError('host-chat-start-upgrade-required')
        : null,
  );
  const api = buildPortsApi(call, {
    attachFiles,
    onEvent: listener => events.subscribe(listener),
    ...(pickFiles && { pickFiles }),
  });

  return {
    ...api,
    remote: wrapRemotePort(api.remote),
    version: () => version,
    fileUrl(url) {
      const [, kind, rest] = FILE_ADDRESS.exec(url) ?? [];
      return session && kind ? `${addressOf(session, 'files')}/${kind}/${rest}` : null;
    },
    downloadUrl: id => session && `${addressOf(session, 'downloads')}/${encodeURIComponent(id)}`,
    notificationClicked(id) {
      if (session) connection.send({ type: 'notificationClick', id });
    },
    setVisible(visible) {
      if (visible === isVisible) return;
      isVisible = visible;
      if (session) tellVisibility();
    },
    declineConsent(id) {
      if (session) connection.send({ type: 'consentDecline', id });
      else if (!isClosed) declined.push(id);
    },
    onResumed: listener => resumes.subscribe(listener),
    close,
  };

  function receive(frame: IncomingFrame): void {
    switch (frame.type) {
      case 'hello':
        greet(frame);
        break;
      case 'result':
        calls.answered(frame);
        break;
      case 'event':
        events.emit(frame.event as PortEvent);
        break;
      case 'request':
        onRequest(frame.request as HostRequest);
        break;
    }
  }

  function greet(hello: IncomingFrame): void {
    connection.greeted();
    version = typeof hello.version === 'string' ? hello.version : null;
    features = Array.isArray(hello.features) ? hello.features : [];
    session = { token: String(hello.session), base: connection.base };
    if (isVisible) tellVisibility();
    for (const id of declined.splice(0)) connection.send({ type: 'consentDecline', id });
    calls.connected();
    sessionWaiter.resolve(session);
    if (wasConnected) resumes.emit();
    wasConnected = true;
  }

  function tellVisibility(): void {
    if (features.includes('visibility')) {
      connection.send({ type: 'visibility', visible: isVisible });
    }
  }

  function canStartChat(): boolean {
    return features.includes('atomic-chat-start') || hostSupportsChatStart(version ?? '');
  }

  async function call(method: string, args: readonly unknown[]): Promise<unknown> {
    if (isClosed) throw new VerdalError('host-connection-closed');
    return calls.call(method, args);
  }

  /** The files of one message go to one session of the host, or it would know only some of them. */
  function attachFiles(files: readonly File[]): Promise<readonly AttachmentRef[]> {
    let used: HostSession | undefined;
    const assertActive = () => {
      if (isClosed || (used && used !== session)) throw new VerdalError('host-connection-closed');
    };
    return uploadFiles(
      files,
      async (file, name) => {
        used ??= await sessionWaiter.promise;
        assertActive();
        return upload(used, file, name);
      },
      assertActive,
    );
  }

  async function upload(
    { base, token }: HostSession,
    file: File,
    name: string,
  ): Promise<readonly AttachmentRef[]> {
    const url = `${base}${WEB_HOST_PATHS.upload}?name=${encodeURIComponent(name)}`;
    const response = await fetchFile(url, {
      method: 'POST',
      body: file,
      headers: { [WEB_SESSION_HEADER]: token },
      signal: uploads.signal,
    });
    if (!response.ok) throw new Error(`host-upload-failed: ${response.status}`);
    return checkAttachmentList(await response.json().catch(() => null), 'host-upload');
  }

  function close(): void {
    if (isClosed) return;
    isClosed = true;
    session = null;
    connection.close();
    uploads.abort(new VerdalError('host-connection-closed'));
    sessionWaiter.reject(new VerdalError('host-connection-closed'));
    calls.close();
    declined.length = 0;
    events.clear();
    resumes.clear();
  }
}

function nextSession(): PromiseWithResolvers<HostSession> {
  const waiter = Promise.withResolvers<HostSession>();
  // Nobody may wait for it when the client closes.
  waiter.promise.catch(() => {});
  return waiter;
}

function addressOf({ base, token }: HostSession, kind: 'files' | 'downloads'): string {
  return `${base}${WEB_HOST_PATHS[kind]}/${token}`;
}
