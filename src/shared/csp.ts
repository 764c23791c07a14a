/** What the application's page may load, run and talk to. */
export interface PolicyOptions {
  /** The address of a development server that serves the page. */
  readonly devServer?: string | undefined;
  /** Admits the inline scripts that carry it. */
  readonly nonce?: string | undefined;
  /** For a page's own meta element, where browsers refuse the rule on ancestors. */
  readonly meta?: boolean;
}

export function contentSecurityPolicy({ devServer, nonce, meta = false }: PolicyOptions): string {
  return [
    "default-src 'self'",
    `script-src 'self'${nonce ? ` 'nonce-${nonce}'` : ''}`,
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob: tarn-file: tarn-preview:",
    "frame-src 'self' tarn-file: tarn-preview: blob:",
    "font-src 'self'",
    "media-src 'self' data: blob: tarn-file: tarn-preview:",
    `connect-src 'self'${devServer ? developmentSources(new URL(devServer)) : ''}`,
    "object-src 'none'",
    "base-uri 'none'",
    ...(meta ? [] : ["frame-ancestors 'none'"]),
  ].join('; ');
}

function developmentSources({ host, origin }: URL): string {
  return ` ws://${host} ${origin}`;
}
