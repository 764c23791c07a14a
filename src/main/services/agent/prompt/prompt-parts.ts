/** The files of a message, as the engine takes them. */
import type { FilePartInput, TextPartInput } from '@opencode-ai/sdk/v2/client';
import type { RouterModel } from '../../../../domain/account/router-records.ts';
import { ATTACHMENTS_NOTE, attachmentNoteLine } from '../../../../domain/chats/attachments-note.ts';
import type { RegisteredAttachment } from '../../attachments/attachment-registry.ts';

/** A file to give to the agent. One that was never on the disk brings its bytes. */
export type PromptAttachment = Pick<RegisteredAttachment, 'name' | 'kind' | 'size' | 'path'> &
  Partial<Pick<RegisteredAttachment, 'identity' | 'place'>> & { readonly data?: Uint8Array };

export interface AttachmentParts {
  readonly images: readonly FilePartInput[];
  /** Tells the agent where it reads each file; null when there are none. */
  readonly note: TextPartInput | null;
}

export interface PlacedAttachment {
  readonly name: string;
  readonly size: number;
  /** Where the agent reads the file; null when it can't. */
  readonly where: string | null;
  readonly image: InlineImage | null;
}

export interface InlineImage {
  readonly mime: string;
  readonly data: Uint8Array;
}

/** Images are asked for only when the model sees them. One file is placed after another. */
export async function buildPromptParts<Attachment>(
  attachments: readonly Attachment[],
  model: Pick<RouterModel, 'images'> | null,
  place: (attachment: Attachment, inlineImages: boolean) => Promise<PlacedAttachment>,
): Promise<AttachmentParts> {
  const images: FilePartInput[] = [];
  const lines: string[] = [];
  for (const attachment of attachments) {
    const { name, size, where, image } = await place(attachment, model?.images === true);
    if (image) images.push(imagePromptPart(name, image));
    lines.push(attachmentNoteLine(name, size, where));
  }
  const text = [ATTACHMENTS_NOTE, ...lines].join('\n');
  return { images, note: lines.length === 0 ? null : { type: 'text', synthetic: true, text } };
}

function imagePromptPart(filename: string, { mime, data }: InlineImage): FilePartInput {
  const url = `data:${mime};base64,${Buffer.from(data).toString('base64')}`;
  return { type: 'file', mime, filename, url };
}
