import type { PeerChat } from '../../../src/application/computers/peers-state.ts';
import { peerErrorText } from '../../../src/application/texts/screen-error-texts.ts';
import type { PeerOutcome } from '../../../src/domain/computers/peer-views.ts';
import { useHomeStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Callout } from '../../kit/callout.tsx';

const DEFERRED_UNCONFIRMED = 'remote-control-deferred-delivery-unconfirmed';

interface PeerOutcomesProps {
  readonly chat: PeerChat;
  readonly name: string;
}

/** What was sent to the chat and was refused there, or may have got lost. */
export function PeerOutcomes({ chat, name }: PeerOutcomesProps) {
  const outcomes = useHomeStore(({ peers }) => peers.outcomes);
  return Object.values(outcomes)
    .filter(({ deviceId, chatId }) => deviceId === chat.deviceId && chatId === chat.chatId)
    .filter(isUnfinished)
    .map(outcome => <PeerOutcomeCallout key={outcome.requestId} outcome={outcome} name={name} />);
}

export function isUnfinished({ state }: PeerOutcome): boolean {
  return state === 'unknown' || state === 'rejected';
}

interface PeerOutcomeCalloutProps {
  readonly outcome: PeerOutcome;
  /** Of the computer. */
  readonly name: string;
}

/** Stays in its place: a short notice would be gone before the user looks for their message. */
export function PeerOutcomeCallout({ outcome, name }: PeerOutcomeCalloutProps) {
  const t = useT();
  const { state, error } = outcome;
  const isInDoubt = state === 'unknown' && error !== DEFERRED_UNCONFIRMED;
  return (
    <Callout tone="warn">
      {error !== undefined && !isInDoubt
        ? peerErrorText(t, error)
        : t(`peers.outcome.${state}`, { name })}
    </Callout>
  );
}
