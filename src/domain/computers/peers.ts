/** The user's other computers: which can be driven, and the keys of their chats and projects. */
import { cutText } from '../../shared/plain-text.ts';
import type { PeerOutcome, PeerView } from './peer-views.ts';
import type { RemoteDevice } from './remote-control.ts';

export interface PeerComputer extends Pick<PeerView, 'chats' | 'decisions' | 'snapshotAt'> {
  readonly device: RemoteDevice;
}

export function isDeviceReachable({ presence }: Pick<RemoteDevice, 'presence'>): boolean {
  return presence === 'online' || presence === 'busy';
}

export function isHostingDevice({
  platform,
  hosting,
}: Pick<RemoteDevice, 'platform' | 'hosting'>): boolean {
  return platform !== 'web' && hosting;
}

export function peerComputers(
  devices: readonly RemoteDevice[],
  views: Readonly<Record<string, PeerView>>,
): readonly PeerComputer[] {
  return devices
    .filter(device => !device.self && isHostingDevice(device))
    .flatMap(device => {
      const view = views[device.id];
      if (!view) return [];
      const { chats, decisions, snapshotAt } = view;
      return [{ device, chats, decisions, snapshotAt }];
    });
}

const PROJECT_LABEL_MAX = 120;

/** What a folder of any system is called; undefined where its path has no names, such as "/". */
export function projectLabel(folder: string): string | undefined {
  const name = folder.split(/[/\\]+/).findLast(segment => segment !== '');
  return name && cutText(name, PROJECT_LABEL_MAX);
}

/** Names the chat of another computer in a notification. */
export function peerChatKey(deviceId: string, chatId: string): string {
  return `peer-chat:${deviceId}:${chatId}`;
}

export function parsePeerChatKey(text: string) {
  return peerChat(/^peer-chat:([a-z0-9]{1,64}):(.+)$/s.exec(text));
}

/** The id under which a window lists the chat of another computer. */
export function parsePeerChatId(chatId: string) {
  return peerChat(/^peer:([^:]+):(.+)$/s.exec(chatId));
}

export function peerProjectPath(deviceId: string, name: string): string {
  return `peer:${deviceId}:${name}`;
}

export function parsePeerProjectPath(
  text: string,
): { readonly deviceId: string; readonly name: string } | null {
  const [, deviceId, name] = /^peer:([^:]+):(.+)$/s.exec(text) ?? [];
  return deviceId && name ? { deviceId, name } : null;
}

/** Goes on only when the other computer did what it was asked. */
export function assertPeerOutcome({ state, error }: Pick<PeerOutcome, 'state' | 'error'>): void {
  if (state !== 'done') throw new Error(error ?? `peers.outcome.${state}`);
}

function peerChat(
  found: RegExpExecArray | null,
): { readonly deviceId: string; readonly chatId: string } | null {
  const [, deviceId, chatId] = found ?? [];
  return deviceId && chatId ? { deviceId, chatId } : null;
}
