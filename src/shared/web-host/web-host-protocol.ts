/** What a page in a browser and the host that serves it say to each other. */
import type { PortEvent } from '../ipc.ts';

export const WEB_HOST_PATHS = {
  socket: '/v1/socket',
  tickets: '/v1/tickets',
  credential: '/v1/credential',
  upload: '/v1/upload',
  files: '/v1/files',
  consents: '/v1/consents',
  identity: '/v1/identity',
  downloads: '/v1/downloads',
} as const;

/** The header that carries the host's token. */
export const WEB_SESSION_HEADER = 'x-tarn-session';

export type WindowFrame =
  | {
      readonly type: 'call';
      readonly id: number;
      /** Family, dot, method. */
      readonly method: string;
      readonly args: readonly unknown[];
      readonly strictLimits: true;
    }
  | { readonly type: 'visibility'; readonly visible: boolean }
  | { readonly type: 'consentDecline'; readonly id: string }
  | { readonly type: 'notificationClick'; readonly id: string };

export type HostFrame =
  | {
      readonly type: 'hello';
      /** The host's token for uploads, files and downloads. */
      readonly session: string;
      readonly version: string;
      readonly features?: readonly string[];
    }
  | {
      readonly type: 'result';
      readonly id: number;
      readonly ok: boolean;
      readonly value?: unknown;
      readonly error?: string;
      readonly errorCode?: string;
    }
  | { readonly type: 'event'; readonly event: PortEvent }
  | { readonly type: 'request'; readonly request: HostRequest };

/** What the host asks of the page. */
export type HostRequest =
  | { readonly kind: 'download'; readonly id: string; readonly name: string }
  | { readonly kind: 'consent'; readonly id: string; readonly message: string }
  | { readonly kind: 'consentClosed'; readonly id: string }
  | { readonly kind: 'open'; readonly url: string }
  | HostNotification;

export interface HostNotification {
  readonly kind: 'notification';
  readonly id: string;
  readonly title: string;
  readonly body: string;
  readonly silent: boolean;
}
