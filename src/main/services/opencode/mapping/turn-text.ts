/** The agent's words and thoughts, masked. */
import type { ReasoningPart, TextPart } from '../../../../domain/chats/message-parts.ts';
import { KeptResults } from '../../../../shared/kept-results.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import { redactSecrets, secretRevision } from '../../log/secrets.ts';
import type { EngineTextPart } from '../engine-records.ts';

/** A feed is mapped anew for every word that arrives: only the part that grew is masked again. */
const textProjections = new KeptResults<EngineTextPart, TextPart | ReasoningPart | null>();

/** Null for a part that has nothing to show. `streaming`: its message isn't complete yet. */
export function turnText(
  part: EngineTextPart,
  streaming: boolean,
): TextPart | ReasoningPart | null {
  const active = streaming && !hasEnded(part);
  return textProjections.get(part, [secretRevision(), active], () => projectText(part, active));
}

function mapTextPart(part: EngineTextPart, streaming: boolean): TextPart {
  return {
    type: 'text',
    id: part.id,
    markdown: redactSecrets(part.text, [], streaming),
    streaming,
  };
}

function projectText(part: EngineTextPart, active: boolean): TextPart | ReasoningPart | null {
  if (part.text.trim() === '') return null;
  if (part.type === 'reasoning') return { ...mapTextPart(part, active), type: 'reasoning' };
  // The application's own notes to the agent are not for people.
  return part.synthetic === true ? null : mapTextPart(part, active);
}

function hasEnded({ time }: EngineTextPart): boolean {
  return isRecord(time) && typeof time.end === 'number';
}
