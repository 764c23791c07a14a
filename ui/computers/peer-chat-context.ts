/** What holds for a chat of another computer that is shown without driving that computer. */
import { createContext, useContext } from 'react';
import type { PeersController } from '../../src/application/computers/peers-controller.ts';
import type { PeerFileContent } from '../../src/domain/computers/peer-files.ts';

export interface PeerChatAccess
  extends Pick<PeersController, 'answerPermission' | 'answerQuestion'> {
  readonly deviceName: string;
  /** Its user lets this computer do more than watch. */
  readonly drive: boolean;
  /** It can be reached, and said so last. */
  readonly online: boolean;
  /** Something can be sent, and it is known with which settings. */
  readonly canWrite: boolean;
  /** What leaves its sandbox may be allowed from here. */
  readonly desktopActions: boolean;
  /** That takes a code of its authenticator. */
  readonly approvalCode: boolean;
  readFile(path: string): Promise<PeerFileContent>;
  openChanges(): void;
}

export const PeerChatContext = createContext<PeerChatAccess | null>(null);

/** Null for the chats of the application that is shown, also where that is another computer's. */
export function usePeerChat(): PeerChatAccess | null {
  return useContext(PeerChatContext);
}

/** Whether the user may change the chat that is shown: take requests back, send them again, fork it. */
export function useMayChangeChat(): boolean {
  const peer = usePeerChat();
  return peer === null || (peer.drive && peer.online);
}
