import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { PeerChatInfo } from '../../../src/application/computers/peer-chat-info.ts';
import { peerErrorText } from '../../../src/application/texts/screen-error-texts.ts';
import { useInterval } from '../../app/use-interval.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';

const PERIOD_MS = 5000;

interface SessionInfoReaderProps {
  readonly info: PeerChatInfo;
  /** The computer can be asked. */
  readonly enabled: boolean;
  readonly onRead: () => void;
}

/** Keeps the settings of the chat up to date; draws only why that fails. */
export function SessionInfoReader({ info, enabled, onRead }: SessionInfoReaderProps) {
  const t = useT();
  const [error, setError] = useState<string | null>(null);
  const isReading = useRef(false);
  const read = async () => {
    if (isReading.current) return;
    isReading.current = true;
    try {
      await info.read();
      setError(null);
      onRead();
    } catch (failure) {
      setError(peerErrorText(t, failure));
    } finally {
      isReading.current = false;
    }
  };
  const readFirst = useEffectEvent(read);
  useEffect(() => {
    if (enabled) void readFirst();
  }, [enabled]);
  useInterval(() => void read(), PERIOD_MS, { enabled });
  return error && enabled && <RetryCallout retry={() => void read()}>{error}</RetryCallout>;
}
