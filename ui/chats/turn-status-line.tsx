import { useState } from 'react';
import { durationText } from '../../src/application/texts/formats.ts';
import type { MessageRecord } from '../../src/domain/chats/chat-records.ts';
import { useInterval } from '../app/use-interval.ts';
import { useT } from '../app/use-t.ts';
import { Dot } from '../kit/status-marks.tsx';
import './turn-status-line.css';

const TICK_MS = 1000;

interface TurnStatusLineProps {
  readonly messages: readonly MessageRecord[];
  /** The model didn't answer and is asked again, which can take minutes. */
  readonly retrying: boolean;
}

/** Says that the agent is at work, and for how long: also while it starts, or is silent between steps. */
export function TurnStatusLine({ messages, retrying }: TurnStatusLineProps) {
  const t = useT();
  const [shownSince] = useState(Date.now);
  const [now, setNow] = useState(shownSince);
  useInterval(() => setNow(Date.now()), TICK_MS);
  const start = messages.findLast(({ role }) => role === 'user')?.createdAt ?? shownSince;
  const elapsed = now - start;
  const label = t(retrying ? 'chat.retrying' : 'chat.working');
  return (
    <div className="turn-status-line" role="status" aria-label={label}>
      <span className="turn-status-line-mark">
        <Dot tone={retrying ? 'warn' : 'info'} pulse />
      </span>
      {label}
      {elapsed >= TICK_MS && (
        // A screen reader would read out every second.
        <span className="turn-status-line-time" aria-hidden="true">
          {durationText(t, elapsed)}
        </span>
      )}
    </div>
  );
}
