/** The agent's words and thoughts, masked. */
import type { ReasoningPart, TextPart } from '../../../../domain/message-parts.ts';
import { isRecord } from '../../../../shared/is-record.ts';
import { redactSecrets, secretRevision } from '../../secrets.ts';
import type { EngineTextPart } from '../engine-records.ts';

interface TextProjection {
  readonly revision: number;
  readonly active: boolean;
  readonly text: TextPart | ReasoningPart | null;
}

/** A feed is mapped anew for every word that arrives: only the part that grew is masked again. */
const textProjections = new WeakMap<EngineTextPart, TextProjection>();

/** Null for a part that has nothing to show. `streaming`: its message isn't complete yet. */
export function turnText(
  part: EngineTextPart,
  streaming: boolean,
): TextPart | ReasoningPart | null {
  const active = streaming && !hasEnded(part);
  const revision = secretRevision();
  const known = textProjections.get(part);
  if (known?.revision === revision && known.active === active) return known.text;
  const text = projectText(part, active);
  textProjections.set(part, { revision, active, text });
  return text;
}

export function mapTextPart(part: EngineTextPart, streaming: boolean): TextPart {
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
