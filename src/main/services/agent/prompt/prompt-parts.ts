/** The files of a message, as the engine takes them. */
import type { FilePartInput, TextPartInput } from '@opencode-ai/sdk/v2/client';
import type { RegisteredAttachment } from '../../attachments/attachment-registry.ts';

/** A file to give to the agent; one that was never on disk brings its bytes. */
export interface PromptAttachment
  extends Pick<RegisteredAttachment, 'name' | 'kind' | 'size' | 'path'> {
  readonly identity?: string;
  readonly place?: string;
  readonly data?: Uint8Array;
}

export interface AttachmentParts {
  readonly images: readonly FilePartInput[];
  /** Tells the agent where it reads each file; null when there are none. */
  readonly note: TextPartInput | null;
}
