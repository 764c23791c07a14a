/** Carries the configuration to the engine in environment variables, which are limited in size. */
import { CONFIG_DOCUMENT_LIMIT_BYTES, CONFIG_ENV_LIMIT_BYTES } from '../config/engine-config.ts';
import { ROUTER_KEY_REFERENCE } from '../config/substitution.ts';

const PIECE = 'TARN_VERDAL_CONFIG_';
/** A piece may end up to three bytes early, so as not to split a character. */
const PIECES_MAX = Math.ceil(CONFIG_DOCUMENT_LIMIT_BYTES / (CONFIG_ENV_LIMIT_BYTES - 3));

/** Every variable in which some of the configuration may stand. */
export const CONFIG_VARIABLES: readonly string[] = [
  'OPENCODE_CONFIG_CONTENT',
  ...Array.from({ length: PIECES_MAX }, (_, index) => `${PIECE}${index}`),
];

export function configEnvironment(
  config: object,
  routerKey: string,
): Readonly<Record<string, string>> {
  const text = JSON.stringify(config);
  if (Buffer.byteLength(text) <= CONFIG_ENV_LIMIT_BYTES) return { OPENCODE_CONFIG_CONTENT: text };

  // The engine fills in references only once, and here that joins the pieces.
  const escapedKey = JSON.stringify(routerKey).slice(1, -1);
  const document = text.replaceAll(ROUTER_KEY_REFERENCE, () => escapedKey);
  if (/\{(env|file):/.test(document)) throw new Error('agent-config-substitution-invalid');
  if (Buffer.byteLength(document) > CONFIG_DOCUMENT_LIMIT_BYTES)
    throw new Error('agent-config-too-large');
  const pieces = piecesOf(document).map((piece, index) => [`${PIECE}${index}`, piece] as const);
  return {
    ...Object.fromEntries(pieces),
    OPENCODE_CONFIG_CONTENT: pieces.map(([name]) => `{env:${name}}`).join(''),
  };
}

/** No piece ends inside a character. */
function piecesOf(text: string): readonly string[] {
  const bytes = Buffer.from(text);
  const pieces: string[] = [];
  for (let start = 0; start < bytes.length; ) {
    let end = Math.min(start + CONFIG_ENV_LIMIT_BYTES, bytes.length);
    while (isInsideCharacter(bytes[end])) end -= 1;
    pieces.push(bytes.toString('utf8', start, end));
    start = end;
  }
  return pieces;
}

function isInsideCharacter(byte: number | undefined): boolean {
  return byte !== undefined && (byte & 0xc0) === 0x80;
}
