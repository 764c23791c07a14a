/** Puts a file of this computer where the agent of a server that is connected directly reads it. */
import { hash, randomBytes } from 'node:crypto';
import { z } from 'zod';
import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { attachmentFileName } from '../../attachments/attachment-file-name.ts';
import type { RemoteConnections } from '../../servers/connections/remote-connections.ts';
import type { RemoteBinding } from '../journal-records.ts';

const DIRECT_ATTACHMENT_CHUNK_BYTES_MAX = 1024 * 1024;
const NAME_MAX = 200;
const UPLOAD_ID_BYTES = 16;

const CANCELLED = 'remote-operation-cancelled';
const FEATURES_UNAVAILABLE = 'remote-server-features-unavailable';
/** How servers answer that don't take files. */
const NOT_OFFERED: readonly string[] = [
  'unknown-control-operation',
  'operation-unavailable',
  'attachment-operation-unavailable',
  FEATURES_UNAVAILABLE,
];

const placedSchema = z.looseObject({ path: z.string().min(1).max(4096) });

/** Gives the file's path on the server. The listener hears how many bytes each block had. */
export async function placeRemoteAttachment(
  connections: Pick<RemoteConnections, 'directControl'>,
  binding: Pick<RemoteBinding, 'connectionId' | 'directory'>,
  name: string,
  bytes: Uint8Array,
  onBlock: (bytes: number) => void = () => {},
  log: (line: string) => void = () => {},
): Promise<string> {
  const fileName = remoteFileName(name);
  try {
    return await put(connections, binding, fileName, bytes, onBlock);
  } catch (error) {
    const code = portErrorCode(error) ?? messageOf(error);
    if (code === CANCELLED) throw error;
    log(`remote: attachment ${fileName} not placed: ${code}`);
    throw new VerdalError(
      NOT_OFFERED.includes(code) ? FEATURES_UNAVAILABLE : 'remote-attachment-upload-failed',
    );
  }
}

async function put(
  connections: Pick<RemoteConnections, 'directControl'>,
  { connectionId, directory }: Pick<RemoteBinding, 'connectionId' | 'directory'>,
  name: string,
  bytes: Uint8Array,
  onBlock: (bytes: number) => void,
): Promise<string> {
  const file = {
    directory,
    upload: randomBytes(UPLOAD_ID_BYTES).toString('hex'),
    name,
    size: bytes.byteLength,
    sha256: hash('sha256', bytes),
  };
  let offset = 0;
  for (;;) {
    const block = bytes.subarray(offset, offset + DIRECT_ATTACHMENT_CHUNK_BYTES_MAX);
    const data = Buffer.from(block).toString('base64');
    const payload = { ...file, offset, data };
    const answer = await connections.directControl(
      connectionId,
      directory,
      'attachments.put',
      payload,
    );
    onBlock(block.byteLength);
    offset += block.byteLength;
    if (offset >= bytes.byteLength) return placedSchema.parse(answer).path;
  }
}

function remoteFileName(name: string): string {
  const flat = name.replace(/[/\\\0]/g, '_').replace(/^\.+/, '_');
  return attachmentFileName(flat, { maxChars: NAME_MAX, prefixBytes: 0 });
}
