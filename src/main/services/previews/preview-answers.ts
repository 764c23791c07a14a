/** What a preview may consist of, and what its pages may do. */
import { fileExtension } from '../../../domain/files/file-names.ts';
import { ownValue } from '../../../shared/unknown-values.ts';

const TYPES: Readonly<Record<string, string>> = {
  html: 'text/html',
  htm: 'text/html',
  css: 'text/css',
  js: 'text/javascript',
  mjs: 'text/javascript',
  json: 'application/json',
  txt: 'text/plain',
  svg: 'image/svg+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  ico: 'image/x-icon',
  avif: 'image/avif',
  woff: 'font/woff',
  woff2: 'font/woff2',
  ttf: 'font/ttf',
  wasm: 'application/wasm',
};

const ALWAYS = { 'X-Content-Type-Options': 'nosniff', 'Cache-Control': 'no-store' };

export const PREVIEW_HEADERS = {
  ...ALWAYS,
  'Content-Security-Policy': [
    "default-src 'self' data: blob:",
    "script-src 'self' 'unsafe-inline' 'unsafe-eval'",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob:",
    "font-src 'self' data:",
    "connect-src 'self'",
    "frame-src 'none'",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; '),
  'Connection-Allowlist': '(response-origin);webrtc=block',
  'Cross-Origin-Resource-Policy': 'same-origin',
};

export const WIDGET_HEADERS = {
  ...ALWAYS,
  'Content-Security-Policy': [
    "default-src 'none'",
    "script-src 'unsafe-inline'",
    "style-src 'unsafe-inline'",
    'img-src data:',
    'font-src data:',
    "connect-src 'none'",
    "form-action 'none'",
    "base-uri 'none'",
  ].join('; '),
  // The policy has no say in calls between peers, nor in connections that are opened in advance.
  'Connection-Allowlist': '();webrtc=block',
  'Content-Type': 'text/html; charset=utf-8',
};

export const RECORDING_HEADERS = {
  ...ALWAYS,
  'Accept-Ranges': 'bytes',
  'Cross-Origin-Resource-Policy': 'cross-origin',
  Vary: 'Origin',
};

/** Nothing for a file that previews don't serve. */
export function previewType(file: string): string | undefined {
  return ownValue(TYPES, fileExtension(file));
}

/** A PDF is served only where the application itself has put it. */
export function trustedType(file: string): string | undefined {
  return fileExtension(file) === 'pdf' ? 'application/pdf' : previewType(file);
}

/** Our own windows show a picture among their own, and not in a frame. */
export function trustedHeaders(type: string): Readonly<Record<string, string>> {
  if (!type.startsWith('image/')) return PREVIEW_HEADERS;
  return { ...PREVIEW_HEADERS, 'Cross-Origin-Resource-Policy': 'cross-origin' };
}

export function wholeAnswer(
  bytes: Uint8Array<ArrayBuffer>,
  headers: Readonly<Record<string, string>>,
): Response {
  return new Response(bytes, { headers: { ...headers, 'Content-Length': String(bytes.length) } });
}
