/** Takes the files of a message to the server, while the chat shows how far that is. */
import type { AssistantMessage } from '../../../../domain/chats/chat-records.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteModelEntry } from '../../../../domain/servers/environments.ts';
import {
  type AttachmentParts,
  buildPromptParts,
  type PromptAttachment,
} from '../../agent/prompt/prompt-parts.ts';
import { imageMimeOf } from '../../attachments/image-type.ts';
import { readRegistered } from '../../attachments/registered-file.ts';
import type { RemoteBinding } from '../journal-records.ts';
import { placeRemoteAttachment } from './place-attachment.ts';
import type { SendingServices } from './sending-services.ts';

const MIB = 1024 * 1024;
/** Of all pictures of a message that the model sees at once. */
const INLINE_IMAGES_MAX_BYTES = 20 * MIB;

interface Progress {
  readonly chatId: string;
  readonly startedAt: number;
  readonly total: number;
  sent: number;
}

export async function uploadParts(
  services: SendingServices,
  binding: RemoteBinding,
  attachments: readonly PromptAttachment[],
  model: RemoteModelEntry,
  epoch: number,
): Promise<AttachmentParts> {
  if (attachments.length === 0) return { images: [], note: null };
  const { authority, connections, patch, log } = services;
  const { chatId } = binding;
  const { status: before } = authority.chat(chatId);
  const total = attachments.reduce((sum, { size }) => sum + size, 0);
  const progress: Progress = { chatId, startedAt: Date.now(), total, sent: 0 };
  patch(chatId, { status: 'running' });
  showUpload(services, progress);
  let inlined = 0;
  const onBlock = (bytes: number) => {
    authority.assertEpoch(chatId, epoch);
    progress.sent += bytes;
    showUpload(services, progress);
  };
  try {
    return await buildPromptParts(attachments, model.info ?? null, async (file, inlineImages) => {
      const data = file.data ?? (await readRegistered(file));
      if (!data) throw new VerdalError('remote-attachment-limit-or-changed');
      const mime = inlineImages ? imageMimeOf(data) : null;
      if (mime) inlined += data.byteLength;
      if (inlined > INLINE_IMAGES_MAX_BYTES) {
        throw new VerdalError('remote-attachment-limit-or-changed');
      }
      authority.assertEpoch(chatId, epoch);
      const { name } = file;
      const where = await placeRemoteAttachment(connections, binding, name, data, onBlock, log);
      return { name, size: data.byteLength, where, image: mime && { mime, data } };
    });
  } catch (error) {
    patch(chatId, { status: before === 'running' ? 'idle' : before });
    throw error;
  } finally {
    services.emit({
      type: 'messages.reset',
      chatId,
      messages: services.store.listMessages(chatId),
    });
  }
}

/** A reply that is never stored. */
function showUpload(
  { authority, emit, language }: SendingServices,
  { chatId, startedAt, total, sent }: Progress,
): void {
  const message: AssistantMessage = {
    id: `upload_${chatId}`,
    role: 'assistant',
    createdAt: startedAt,
    modelId: authority.chat(chatId).settings.modelId,
    parts: [
      {
        id: `upload_text_${chatId}`,
        type: 'text',
        markdown: progressText(language(), Math.min(sent, total), total),
        streaming: false,
      },
    ],
    status: 'running',
    usage: null,
    error: null,
  };
  emit({ type: 'message.updated', chatId, message });
}

function progressText(language: 'ru' | 'en', sent: number, total: number): string {
  const [done, all] = [sent, total].map(bytes => (bytes / MIB).toFixed(1));
  if (language === 'en') return `Uploading files to the server: ${done} MB of ${all} MB…`;
  return `Передаю файлы на сервер: ${done} МБ из ${all} МБ…`.replaceAll(/(\d)\.(\d)/g, '$1,$2');
}
