/** How files come from a controlling computer, and the application's own pages go there. */
import { PEER_FILE_BYTES_MAX } from '../../../../domain/computers/limits.ts';
import type { PeerAttachment, PortFile } from '../../../../domain/computers/peer-files.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import type { HostContext, HostMethods } from './host-methods.ts';

const CONTENT_TYPE_MAX = 200;

export type TransferMethod =
  'files.attach' | 'upload.begin' | 'upload.chunk' | 'upload.finish' | 'port.events' | 'port.file';

export function transferMethods({ host, rights }: HostContext): HostMethods<TransferMethod> {
  return {
    async 'files.attach'({ channel, uploads }, { chat_id, path }) {
      rights.assertLocalChat(chat_id);
      if (uploads.isFull) throw new RemoteError('upload-limit');
      const attachments = await host.attachPath(chat_id, path);
      rights.authorize(channel, 'files.attach');
      for (const { id } of attachments) uploads.files.add(id);
      return attachments;
    },
    'upload.begin'({ uploads }, { chat_id, name, size }) {
      if (chat_id !== undefined) rights.assertLocalChat(chat_id);
      return { id: uploads.begin(name, size) };
    },
    'upload.chunk'({ uploads }, { chat_id, id, offset, data }) {
      if (chat_id !== undefined) rights.assertLocalChat(chat_id);
      uploads.chunk(id, offset, data);
    },
    async 'upload.finish'({ uploads }, { chat_id, id }) {
      if (chat_id !== undefined) rights.assertLocalChat(chat_id);
      let attachment: PeerAttachment | undefined;
      const given = await uploads.finish(id, async (name, bytes) => {
        attachment = await host.registerAttachment(name, bytes);
        return attachment.id;
      });
      if (chat_id !== undefined) return { id: given };
      // It belongs to the application's own window, as if it had been dropped there.
      uploads.files.delete(given);
      return { id: given, attachment };
    },
    'port.events': ({ ports }, { on }) => ports.switch(on),
    async 'port.file'(_, { url }): Promise<PortFile> {
      const { status, type, data } = await host.portFile(url);
      if (data.length > PEER_FILE_BYTES_MAX) return { status: 413, type: 'text/plain', data: '' };
      const text = Buffer.from(data.buffer, data.byteOffset, data.length).toString('base64');
      return { status, type: type.slice(0, CONTENT_TYPE_MAX), data: text };
    },
  };
}
