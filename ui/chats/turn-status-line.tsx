import { useState } from 'react';
import { nowDoing } from '../../src/application/chats/now-doing.ts';
import { durationText } from '../../src/application/texts/formats.ts';
import { toolTitleText } from '../../src/application/texts/title-texts.ts';
import type { MessageRecord } from '../../src/domain/chats/chat-records.ts';
import type { ToolPart } from '../../src/domain/chats/message-parts.ts';
import { firstLine } from '../../src/shared/plain-text.ts';
import { useNow } from '../app/use-now.ts';
import { useT } from '../app/use-t.ts';
import { Dot } from '../kit/status-marks.tsx';
import './turn-status-line.css';

const TICK_MS = 1000;

interface TurnStatusLineProps {
  readonly messages: readonly MessageRecord[];
  /** The model didn't answer and is asked again, which can take minutes. */
  readonly retrying: boolean;
}

/** Says what the agent does now, and how long it has been at work: also while it is silent. */
export function TurnStatusLine({ messages, retrying }: TurnStatusLineProps) {
  const t = useT();
  const [shownSince] = useState(Date.now);
  const now = useNow(TICK_MS);
  const { kind, step, startedAt } = nowDoing(messages, shownSince);
  const elapsed = now - startedAt;
  const label = t(retrying ? 'chat.retrying' : 'chat.working');
  return (
    <div className="turn-status-line" role="status" aria-label={label}>
      <span className="turn-status-line-mark">
        <Dot tone={retrying ? 'warn' : 'info'} pulse />
      </span>
      <span className="sr-only">{label}</span>
      {/* A screen reader would read out every step and every second. */}
      <span className="turn-status-line-now" aria-hidden="true">
        {retrying ? label : t(`chat.now.${kind}`)}
      </span>
      {step && !retrying && <StepDetail step={step} />}
      {elapsed >= TICK_MS && (
        <span className="turn-status-line-time" aria-hidden="true">
          {durationText(t, elapsed)}
        </span>
      )}
    </div>
  );
}

function StepDetail({ step }: { readonly step: ToolPart }) {
  const t = useT();
  const command = step.kind === 'shell' ? step.details.command : undefined;
  const detail = firstLine(command || toolTitleText(t, step));
  if (detail === '') return null;
  const Words = command ? 'code' : 'span';
  return (
    <Words className="turn-status-line-detail" title={detail} aria-hidden="true">
      {detail}
    </Words>
  );
}
