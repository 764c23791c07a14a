import { useEffect, useRef, useState } from 'react';
import type { AppCore } from '../../../src/application/app/app-core.ts';
import {
  openPeerChatApp,
  type PeerChatApp,
} from '../../../src/application/computers/peer-chat-app.ts';
import type { PeerChat } from '../../../src/application/computers/peers-state.ts';

type AnswerFolder = (path: string | null) => void;

interface OpenedPeerChat {
  /** Null for a moment at first. */
  readonly opened: PeerChatApp | null;
  /** Given while the user is asked for a folder over there. */
  readonly folderRequest: AnswerFolder | null;
}

export function usePeerChatApp(home: AppCore, { deviceId, chatId }: PeerChat): OpenedPeerChat {
  const [opened, setOpened] = useState<PeerChatApp | null>(null);
  const [isAsked, setAsked] = useState(false);
  const waiting = useRef<AnswerFolder>(null);

  const answer = (path: string | null) => {
    waiting.current?.(path);
    waiting.current = null;
    setAsked(false);
  };

  useEffect(() => {
    let isLeft = false;
    const pickFolder = () => {
      waiting.current?.(null);
      setAsked(true);
      return new Promise<string | null>(resolve => {
        waiting.current = resolve;
      });
    };
    const opening = openPeerChatApp(home, { deviceId, chatId }, pickFolder);
    opening.then(
      app => (isLeft ? app.dispose() : setOpened(app)),
      error => home.toasts.report(error),
    );
    return () => {
      isLeft = true;
      waiting.current?.(null);
      opening.then(
        app => app.dispose(),
        () => {},
      );
    };
  }, [home, deviceId, chatId]);

  return { opened, folderRequest: isAsked ? answer : null };
}
