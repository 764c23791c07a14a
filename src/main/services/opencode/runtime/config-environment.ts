/** Carries the configuration to the engine in environment variables, which are limited in size. */
const VARIABLE_BYTES_MAX = 30_000;
const DOCUMENT_BYTES_MAX = 200_000;
const PIECE = 'TARN_VERDAL_CONFIG_';
/** A piece may end up to three bytes early, so as not to split a character. */
const PIECES_MAX = Math.ceil(DOCUMENT_BYTES_MAX / (VARIABLE_BYTES_MAX - 3));
const ROUTER_KEY_REFERENCE = '{env:TARN_ROUTER_KEY}';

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
  if (Buffer.byteLength(text) <= VARIABLE_BYTES_MAX) return { OPENCODE_CONFIG_CONTENT: text };

  // The engine fills in references only once, and here that joins the pieces.
  const escapedKey = JSON.stringify(routerKey).slice(1, -1);
  const document = text.replaceAll(ROUTER_KEY_REFERENCE, () => escapedKey);
  if (/\{(env|file):/.test(document)) throw new Error('agent-config-substitution-invalid');
  if (Buffer.byteLength(document) > DOCUMENT_BYTES_MAX) throw new Error('agent-config-too-large');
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
    let end = Math.min(start + VARIABLE_BYTES_MAX, bytes.length);
    while (isInsideCharacter(bytes[end])) end -= 1;
    pieces.push(bytes.toString('utf8', start, end));
    start = end;
  }
  return pieces;
}

function isInsideCharacter(byte: number | undefined): boolean {
  return byte !== undefined && (byte & 0xc0) === 0x80;
}
