/**
 * While the user drives another computer, the screens of this window are those of the other one's
 * application. Without it, because it sleeps or lets itself only be watched, they are this computer's.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { AppCore } from '../../../src/application/app/app-core.ts';
import {
  ApprovalCodes,
  type CodeQuestion,
} from '../../../src/application/computers/approval-codes.ts';
import { drivenDevice } from '../../../src/application/computers/driven-device.ts';
import { PeerApps } from '../../../src/application/computers/peer-apps.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { portErrorCode } from '../../../src/domain/ports/port-errors.ts';
import { AppProvider, useHomeApp, useHomeStore, usePeerPorts } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { ApprovalCodeDialog } from './approval-code-dialog.tsx';
import { PeerAppsContext } from './peer-apps-context.ts';
import { PeerPickDialog } from './peer-pick-dialog.tsx';

interface PeerControlProps {
  /** Draws the window; given the other computer's application while that is shown. */
  readonly children: (peer: AppCore | null) => ReactNode;
}

export function PeerControl({ children }: PeerControlProps) {
  const home = useHomeApp();
  const peerPorts = usePeerPorts();
  const [question, setQuestion] = useState<CodeQuestion | null>(null);
  const [codes] = useState(() => new ApprovalCodes(setQuestion));
  const [apps] = useState(
    () => peerPorts && new PeerApps(home, peerPorts, computer => codes.ask(computer)),
  );
  const peer = usePeerApp(apps);
  useOpenedChat(peer);
  useNoStrayKeys(peer !== null);

  useEffect(() => {
    codes.activate();
    const send = () => apps?.sendUnsaved();
    addEventListener('pagehide', send);
    return () => {
      removeEventListener('pagehide', send);
      codes.dispose();
      apps?.disposeAll();
    };
  }, [codes, apps]);

  return (
    <PeerAppsContext value={apps}>
      {peer ? (
        <AppProvider key={peer.deviceId} value={{ app: peer.app, home, peerPorts }}>
          {children(peer.app)}
        </AppProvider>
      ) : (
        children(null)
      )}
      <PeerPickDialog />
      {question && (
        <ApprovalCodeDialog
          key={question.id}
          computer={question.computer}
          onDone={code => codes.answer(question.id, code)}
        />
      )}
    </PeerAppsContext>
  );
}

interface ShownPeer {
  readonly deviceId: string;
  readonly app: AppCore;
}

/** One that couldn't be shown is tried again when the user, or its computer, has come back to it. */
function usePeerApp(apps: PeerApps | undefined): ShownPeer | null {
  const t = useT();
  const home = useHomeApp();
  const deviceId = useHomeStore(({ peers }) => drivenDevice(peers)?.id ?? null);
  const [ready, setReady] = useState<ShownPeer | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another language is no other computer
  useEffect(() => {
    const device = drivenDevice(home.store.get().peers);
    if (!apps || deviceId === null || device?.id !== deviceId) return;
    let current = true;
    const { ready: starting, release } = apps.acquire(device);
    starting.then(
      app => {
        if (current) setReady({ deviceId, app });
      },
      (error: unknown) => {
        // It lets itself only be watched: that is shown, and nothing went wrong.
        if (current && portErrorCode(error) !== 'forbidden')
          home.toasts.toast(`${device.name}: ${errorMessageText(t, error)}`, 'error');
      },
    );
    return () => {
      current = false;
      setReady(null);
      release();
    };
  }, [home, apps, deviceId]);

  return ready?.deviceId === deviceId ? ready : null;
}

/**
 * The other computer's screens can go while the user writes a task for it. This computer's own field
 * mustn't take the rest of the words then, nor the Enter after them.
 */
function useNoStrayKeys(drives: boolean): void {
  const home = useHomeApp();
  const drove = useRef(false);
  useEffect(() => {
    const isLost = drove.current && !drives && home.store.get().peers.selected !== null;
    drove.current = drives;
    if (isLost && document.activeElement instanceof HTMLElement) document.activeElement.blur();
  }, [home, drives]);
}

/** A chat that was opened from a list of this computer stands open in the other one's application. */
function useOpenedChat(peer: ShownPeer | null): void {
  const home = useHomeApp();
  const opened = useHomeStore(({ peers }) => peers.active);
  useEffect(() => {
    if (!peer || opened?.deviceId !== peer.deviceId) return;
    peer.app.chats.selectChat(opened.chatId);
    home.peers.consumeActive();
  }, [home, peer, opened]);
}
