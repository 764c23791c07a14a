/** A call of a tool as the feed shows it: a card or a step, and the files that it has written. */
import type { MessagePart, ToolPart } from '../../../../domain/chats/message-parts.ts';
import { KeptResults } from '../../../../shared/kept-results.ts';
import { secretRevision } from '../../log/secrets.ts';
import type { EngineToolPart } from '../engine-records.ts';
import { filesFromTool } from '../tool-steps/files-from-tool.ts';
import { mapToolPart } from '../tool-steps/map-tool-part.ts';
import type { MappingContext } from './mapping-context.ts';
import { mapUiPart, type UiCard } from './ui-part.ts';

/** Calls that the feed tells of in another way: as the plan, or as a card with questions. */
const HIDDEN_TOOLS: ReadonlySet<string> = new Set(['todowrite', 'todoread', 'question']);

/** While the agent writes, its turn is mapped anew for every word: the calls before it stay. */
const callProjections = new KeptResults<EngineToolPart, readonly MessagePart[]>();
/** Masking an output takes long, and a file that appears somewhere changes no step. */
const steps = new KeptResults<EngineToolPart, ToolPart | UiCard | null>();

export function partsOfCall(
  part: EngineToolPart,
  context: MappingContext,
  knownFiles: ReadonlySet<string>,
): readonly MessagePart[] {
  const revision = secretRevision();
  return callProjections.get(part, [revision, context, knownFiles, knownFiles.size], () => {
    const step = steps.get(part, [revision, context], () => stepOfCall(part, context));
    if (step?.type !== 'tool') return step ? [step] : [];
    return [step, ...filesFromTool(part, context, knownFiles)];
  });
}

function stepOfCall(part: EngineToolPart, context: MappingContext): ToolPart | UiCard | null {
  const card = mapUiPart(part, context);
  if (card === 'later') return null;
  if (card) return card;
  return HIDDEN_TOOLS.has(part.tool) ? null : mapToolPart(part, context);
}
