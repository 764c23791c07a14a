/** What one message carries to the outbox of a managed server. */
import { hash } from 'node:crypto';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { OUTBOX_FILES_BYTES_MAX } from '../../../../domain/servers/outbox.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { PromptAttachment } from '../../agent/prompt/prompt-parts.ts';
import { imageMimeOf } from '../../attachments/image-type.ts';
import { readRegistered } from '../../attachments/registered-file.ts';

export type Payload = Readonly<Record<string, unknown>>;

export interface OutboxFilePart {
  readonly type: 'file';
  readonly mime: string;
  readonly filename: string;
  readonly url: string;
}

/** Runs `check` after each file, since reading takes time. */
export async function outboxFileParts(
  attachments: readonly PromptAttachment[],
  check: () => void,
): Promise<readonly OutboxFilePart[]> {
  const parts: OutboxFilePart[] = [];
  let total = 0;
  for (const attachment of attachments) {
    const data = attachment.data ?? (await readRegistered(attachment));
    check();
    total += data?.byteLength ?? 0;
    if (!data || total > OUTBOX_FILES_BYTES_MAX) {
      throw new VerdalError('remote-outbox-attachment-limit');
    }
    const mime = mimeOf(data);
    const url = `data:${mime};base64,${Buffer.from(data).toString('base64')}`;
    parts.push({ type: 'file', mime, filename: attachment.name, url });
  }
  return parts;
}

/** What models take: pictures, PDF documents and texts. */
function mimeOf(data: Uint8Array): string {
  const image = imageMimeOf(data);
  if (image) return image;
  if (Buffer.from(data.subarray(0, 5)).toString('latin1') === '%PDF-') return 'application/pdf';
  if (!data.includes(0)) return 'text/plain';
  throw new VerdalError('remote-outbox-attachment-type-unsupported');
}

/** With digests in the place of the files, which are too large to be kept in the settings. */
export function withoutBodies(payload: Payload): Payload {
  const { parts } = payload;
  if (!Array.isArray(parts) || !parts.some(hasBody)) return payload;
  return { ...payload, parts: parts.map(part => (hasBody(part) ? digested(part) : part)) };
}

function hasBody(part: unknown): part is Payload & { readonly url: string } {
  return isRecord(part) && typeof part.url === 'string';
}

function digested({ url, ...part }: Payload & { readonly url: string }): Payload {
  return { ...part, digest: hash('sha256', url) };
}
