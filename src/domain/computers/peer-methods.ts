/** Every method that a controlling device may request, with the level that it needs. */
import type { PeerLevel } from './policy.ts';

const PEER_METHODS = {
  'host.info': 'view',
  'chats.list': 'view',
  'chat.messages': 'view',
  'decisions.list': 'view',
  subscribe: 'view',
  'receipt.status': 'view',
  'session.read': 'view',
  'session.configure': 'drive',
  'chat.compact': 'drive',
  'folders.list': 'drive',
  'files.read': 'view',
  'task.changes': 'view',
  'task.diff': 'view',
  'files.find': 'drive',
  'files.attach': 'drive',
  'upload.begin': 'drive',
  'upload.chunk': 'drive',
  'upload.finish': 'drive',
  'chat.send': 'drive',
  'chat.create': 'drive',
  'chat.stop': 'drive',
  'chat.revert.preview': 'drive',
  'chat.revert': 'drive',
  'chat.unrevert': 'drive',
  'chat.fork': 'drive',
  'decision.question': 'drive',
  'decision.permission': 'drive',
  'port.call': 'drive',
  'port.events': 'drive',
  'port.file': 'drive',
  'fs.browse': 'drive',
} as const satisfies Readonly<Record<string, PeerLevel>>;

export type PeerMethod = keyof typeof PEER_METHODS;

export function isPeerMethod(name: string): name is PeerMethod {
  return Object.hasOwn(PEER_METHODS, name);
}

export function levelAllows(level: PeerLevel, method: PeerMethod): boolean {
  return level === 'drive' || PEER_METHODS[method] === 'view';
}
