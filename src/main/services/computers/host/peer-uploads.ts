/** Files that a controlling computer sends up piece by piece, over one channel. */
import { randomUUID } from 'node:crypto';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';

export const PEER_UPLOAD_FILE_BYTES_MAX = 50 * 1024 * 1024;
export const PEER_UPLOAD_CHUNK_BYTES_MAX = 256 * 1024;
/** Of all channels together: what is sent up waits in memory. */
const RESERVED_BYTES_MAX = 100 * 1024 * 1024;
const FILES_MAX = 32;
const LIFETIME_MS = 5 * 60_000;

interface Upload {
  readonly name: string;
  readonly size: number;
  readonly timer: NodeJS.Timeout;
  chunks: Uint8Array[];
  received: number;
  isFinishing: boolean;
}

/** The room that the uploads of all channels share. */
export class UploadRoom {
  #reserved = 0;

  /** False where the upload would be too much. */
  reserve(bytes: number): boolean {
    if (this.#reserved + bytes > RESERVED_BYTES_MAX) return false;
    this.#reserved += bytes;
    return true;
  }

  release(bytes: number): void {
    this.#reserved -= bytes;
  }
}

export class PeerUploads {
  /** The attachments that this channel may name in its messages: those it has sent up or picked. */
  readonly files = new Set<string>();
  readonly #room: UploadRoom;
  readonly #uploads = new Map<string, Upload>();
  #isClosed = false;

  constructor(room: UploadRoom) {
    this.#room = room;
  }

  /** Whether the channel holds as many attachments as it may. */
  get isFull(): boolean {
    return this.files.size >= FILES_MAX;
  }

  begin(name: string, size: number): string {
    if (this.#isClosed) throw new RemoteError('upload-invalid');
    const fits =
      size >= 1 &&
      size <= PEER_UPLOAD_FILE_BYTES_MAX &&
      this.#uploads.size + this.files.size < FILES_MAX;
    if (!fits || !this.#room.reserve(size)) throw new RemoteError('upload-limit');
    const id = randomUUID();
    const timer = setTimeout(() => this.drop(id), LIFETIME_MS).unref();
    this.#uploads.set(id, { name, size, timer, chunks: [], received: 0, isFinishing: false });
    return id;
  }

  /** A refused piece changes nothing: the right one may follow. */
  chunk(id: string, offset: number, data: string): void {
    const upload = this.#uploads.get(id);
    const bytes = Buffer.from(data, 'base64');
    const fits =
      upload &&
      !upload.isFinishing &&
      offset === upload.received &&
      bytes.length >= 1 &&
      bytes.length <= PEER_UPLOAD_CHUNK_BYTES_MAX &&
      offset + bytes.length <= upload.size;
    if (!fits) throw new RemoteError('upload-invalid');
    upload.chunks.push(bytes);
    upload.received += bytes.length;
  }

  /** `register` makes an attachment of the whole file and gives its id. */
  async finish(
    id: string,
    register: (name: string, bytes: Uint8Array) => Promise<string>,
  ): Promise<string> {
    const upload = this.#uploads.get(id);
    if (!upload || upload.isFinishing || upload.received !== upload.size) {
      throw new RemoteError('upload-incomplete');
    }
    upload.isFinishing = true;
    clearTimeout(upload.timer);
    const bytes = Buffer.concat(upload.chunks);
    upload.chunks = [];
    try {
      const attachment = await register(upload.name, bytes);
      if (!this.#isClosed) this.files.add(attachment);
      return attachment;
    } finally {
      this.drop(id);
    }
  }

  drop(id: string): void {
    const upload = this.#uploads.get(id);
    if (!upload) return;
    clearTimeout(upload.timer);
    this.#uploads.delete(id);
    this.#room.release(upload.size);
  }

  /** A file that is being registered keeps its room until that is done. */
  close(): void {
    this.#isClosed = true;
    this.files.clear();
    for (const [id, { isFinishing }] of [...this.#uploads]) if (!isFinishing) this.drop(id);
  }
}
