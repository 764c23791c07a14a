/** The account's other devices: what they may do here, and what the user does on them. */

import { readRegistered } from '../../services/attachments/registered-file.ts';
import type { RemoteControlService } from '../../services/computers/service.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { fail } from '../validators/ipc-validate.ts';
import { PEER_REF_PREFIX } from '../validators/remote-control.ts';

type Commands = RemoteControlService['commands'];

export function remoteControlMethods({
  remoteControl,
  attachmentRegistry,
  caller,
}: Pick<
  PortContext,
  'remoteControl' | 'attachmentRegistry' | 'caller'
>): PortHandlers<'remoteControl'> {
  const service = remoteControl.load;
  const commands = async () => (await service()).commands;
  return {
    'remoteControl.state': async () => (await service()).state(),
    'remoteControl.enable': async () => (await service()).enable(),
    'remoteControl.disable': async () => (await service()).disable(),
    'remoteControl.rename': async (...name) => (await service()).rename(...name),
    'remoteControl.setPolicy': async patch => (await service()).setPolicy(patch),
    'remoteControl.audit': async () => (await service()).audit(),
    'remoteControl.beginWebApprovals': async () => (await service()).beginWebApprovals(),
    'remoteControl.confirmWebApprovals': async code => (await service()).confirmWebApprovals(code),

    'remoteControl.open': async (...chat) => (await commands()).open(...chat),
    'remoteControl.messages': async (...chat) => (await commands()).messages(...chat),
    'remoteControl.sessionInfo': async (deviceId, chatId, refresh) =>
      (await commands()).sessionInfo(deviceId, chatId, refresh),
    'remoteControl.configure': async (...change) => (await commands()).configure(...change),
    'remoteControl.compact': async (...chat) => (await commands()).compact(...chat),
    async 'remoteControl.send'(deviceId, chatId, text, references = [], now = false) {
      const peer = await commands();
      const files = await uploaded(peer, deviceId, chatId, references);
      return peer.send(deviceId, chatId, text, files, now);
    },
    async 'remoteControl.createChat'(deviceId, likeChatId, text, references = []) {
      if (text.trim() === '') return fail('invalid text');
      const peer = await commands();
      const files = await uploaded(peer, deviceId, likeChatId, references);
      return peer.createChat(deviceId, likeChatId, text, files);
    },
    'remoteControl.stop': async (...chat) => (await commands()).stop(...chat),
    'remoteControl.revertPreview': async (...message) =>
      (await commands()).revertPreview(...message),
    'remoteControl.revert': async (...message) => (await commands()).revert(...message),
    'remoteControl.unrevert': async (...chat) => (await commands()).unrevert(...chat),
    'remoteControl.fork': async (...message) => (await commands()).fork(...message),
    'remoteControl.answerQuestion': async (...answer) =>
      (await commands()).answerQuestion(...answer),
    'remoteControl.answerPermission': async (...answer) =>
      (await commands()).answerPermission(...answer),
    'remoteControl.outcomes': async () => (await commands()).outcomes(),
    'remoteControl.defer': async (...message) => (await service()).defer(...message),
    'remoteControl.cancelDeferred': async id => (await service()).cancelDeferred(id),

    'remoteControl.findFiles': async (...search) => (await commands()).findFiles(...search),
    async 'remoteControl.attachPath'(...file) {
      const attachments = await (await commands()).attachPath(...file);
      return attachments.map(attachment => {
        return { ...attachment, id: `${PEER_REF_PREFIX}${attachment.id}` };
      });
    },
    'remoteControl.readFile': async (...file) => (await commands()).readFile(...file),
    'remoteControl.taskChanges': async (...chat) => (await commands()).taskChanges(...chat),
    'remoteControl.taskDiff': async (...file) => (await commands()).taskDiff(...file),
    'remoteControl.browseFolders': async (...folder) => (await commands()).browseFolders(...folder),
    'remoteControl.browseComputer': async (...folder) =>
      (await commands()).browseComputer(...folder),

    'remoteControl.portCall': async (...call) => (await commands()).portCall(...call),
    'remoteControl.portEvents': async (deviceId, on) =>
      (await commands()).portEvents(deviceId, on, caller()),
    'remoteControl.portFile': async (...file) => (await commands()).portFile(...file),
    'remoteControl.portUpload': async (deviceId, name, data) =>
      (await commands()).portUpload(deviceId, name, Buffer.from(data, 'base64')),
    'remoteControl.answerPick': async (...pick) => (await service()).answerPick(...pick),
  };

  /** The ids of the attachments over there. Those that lie here go up first, one after another. */
  async function uploaded(
    peer: Commands,
    deviceId: string,
    chatId: string,
    references: readonly string[],
  ): Promise<readonly string[]> {
    const ids: string[] = [];
    for (const reference of references) {
      if (reference.startsWith(PEER_REF_PREFIX)) {
        ids.push(reference.slice(PEER_REF_PREFIX.length));
        continue;
      }
      const file = attachmentRegistry.resolve(reference) ?? fail('unknown attachment');
      const bytes = (await readRegistered(file)) ?? fail('attachment-unavailable');
      ids.push(await peer.upload(deviceId, chatId, file.name, bytes));
    }
    return ids;
  }
}
