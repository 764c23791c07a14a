/** Answers the addresses through which a page shows pictures and PDF files of a server. */
import { parseRemoteWorkspacePath } from '../../../../domain/servers/remote-workspace-path.ts';
import { imageMimeOf } from '../../attachments/image-type.ts';

const FILE_BYTES_MAX = 100 * 1024 ** 2;
const ENCODED_PATH = /^[\w-]{1,12000}$/;
const VERSION = /^\?v=(0|[1-9]\d{0,15})$/;

/** What the file is by its first bytes decides: names may be wrong. Why one is refused isn't told. */
export async function answerRemoteFile(
  address: string,
  read: (path: string) => Promise<Uint8Array<ArrayBuffer>>,
): Promise<Response> {
  const encoded = encodedPathOf(address);
  if (encoded === null) return new Response(null, { status: 400 });
  try {
    const bytes = await read(decoded(encoded));
    if (bytes.length > FILE_BYTES_MAX) return new Response(null, { status: 403 });
    const type = typeOf(bytes);
    if (type === null) return new Response(null, { status: 415 });
    const headers = {
      'Content-Type': type,
      'Content-Length': String(bytes.length),
      'Cache-Control': 'no-store',
      'X-Content-Type-Options': 'nosniff',
      'Content-Security-Policy': "default-src 'none'; sandbox",
    };
    return new Response(bytes, { headers });
  } catch {
    return new Response(null, { status: 403 });
  }
}

/** Null for an address of another form. */
function encodedPathOf(address: string): string | null {
  const url = URL.parse(address);
  if (url?.protocol !== 'tarn-file:' || url.host !== 'remote' || address.includes('#')) return null;
  const [, version] = VERSION.exec(url.search) ?? [];
  const isPlain = !address.includes('?') || Number.isSafeInteger(Number(version));
  return isPlain ? url.pathname.slice(1) : null;
}

function decoded(encoded: string): string {
  const path = Buffer.from(encoded, 'base64url').toString();
  const isCanonical =
    ENCODED_PATH.test(encoded) && Buffer.from(path).toString('base64url') === encoded;
  if (!isCanonical) throw new Error('no path of a server');
  parseRemoteWorkspacePath(path);
  return path;
}

function typeOf(bytes: Uint8Array): string | null {
  const isPdf = Buffer.from(bytes.subarray(0, 5)).toString('latin1') === '%PDF-';
  return imageMimeOf(bytes) ?? (isPdf ? 'application/pdf' : null);
}
