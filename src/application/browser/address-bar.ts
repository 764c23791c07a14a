/** What the text in a browser's address bar stands for. */

const WEB = /^https?:\/\//i;
const PREVIEW = /^tarn-preview:\/\/[0-9a-f]{48}\/\S+$/;
const LOCAL_FILE = /^tarn-file:\/\/local\/[\w-]+(?:[?#]\S*)?$/i;
const HOST_AND_PORT = /^[a-z\d-]+(?:\.[a-z\d-]+)*:\d{1,5}(?:[/?#]\S*)?$/i;
const SCHEME = /^[a-z][a-z\d+.-]*:\S*$/i;
const PORT = /:(\d+)(?=$|[/?#])/;
const PORT_MAX = 65_535;
/** Hosts that seldom have a certificate: this computer, and those named by their number. */
const NEARBY = /^(?:localhost|\[::1\]|\d{1,3}(?:\.\d{1,3}){3})(?::\d+)?(?:$|[/?#])/i;
const NAMED_HOST = /^[^\s/]+\.[a-z]{2,}(?::\d+)?(?:[/?#].*)?$/i;

/** The address to load; null for one that must not be loaded. Words are searched for. */
export function normalizeAddress(typed: string): string | null {
  const text = typed.trim();
  if (text === '') return null;
  if (WEB.test(text) || PREVIEW.test(text) || LOCAL_FILE.test(text)) return text;
  const hasPort = HOST_AND_PORT.test(text);
  if (!hasPort && SCHEME.test(text)) return null;
  if (Number(PORT.exec(text)?.[1] ?? 0) > PORT_MAX) return webSearchUrl(text);
  const isShortName = hasPort && !text.slice(0, text.indexOf(':')).includes('.');
  if (NEARBY.test(text) || isShortName) return `http://${text}`;
  if (hasPort || NAMED_HOST.test(text)) return `https://${text}`;
  return webSearchUrl(text);
}

export function webSearchUrl(text: string): string {
  return `https://duckduckgo.com/?q=${encodeURIComponent(text)}`;
}
