/** All that the agent did in answer to one message, as the feed shows it. */
import type { AssistantMessage, TurnUsage } from '../../../../domain/chats/chat-records.ts';
import type { MessagePart, PlanPart } from '../../../../domain/chats/message-parts.ts';
import { redactSecrets } from '../../log/secrets.ts';
import type { EngineAssistantMessage, EnginePart, EngineUserMessage } from '../engine-records.ts';
import { partsOfCall } from './call-parts.ts';
import { inFolder, type MappingContext } from './mapping-context.ts';
import { fileChangesOf, mapPatchFiles } from './patch-files.ts';
import { planOfCall } from './plan.ts';
import { type TurnCard, TurnCards } from './turn-cards.ts';
import { turnText } from './turn-text.ts';

/** What is decided about a turn outside of its messages. */
export interface TurnExtras {
  /** The session's plan, for the last turn of a feed. */
  readonly plan: PlanPart | null;
  /** Reads a plan that isn't given from the calls of the turn. */
  readonly planFromSteps?: boolean;
  readonly permissions: readonly TurnCard[];
  readonly status: AssistantMessage['status'];
  readonly usage: TurnUsage | null;
  readonly error: string | null;
  /** The message that the turn answers: it tells what became of the files. */
  readonly request?: EngineUserMessage | undefined;
  /** Files that existed before, as paths on this computer. */
  readonly knownFiles: ReadonlySet<string>;
}

type PartsOf = (messageId: string) => readonly EnginePart[];

/** Null without messages. */
export function mapTurn(
  messages: readonly EngineAssistantMessage[],
  partsOf: PartsOf,
  context: MappingContext,
  extras: TurnExtras,
): AssistantMessage | null {
  const [first] = messages;
  const last = messages.at(-1);
  if (!first || !last) return null;
  const plan = extras.plan ?? (extras.planFromSteps ? planOfTurn(messages, partsOf) : null);
  const parts = partsOfTurn(messages, partsOf, context, extras);
  const contextTokens = contextTokensOf(messages);
  return {
    id: first.id,
    role: 'assistant',
    createdAt: first.time.created,
    modelId: typeof last.modelID === 'string' ? last.modelID : '',
    parts: plan ? [plan, ...parts] : parts,
    status: extras.status,
    usage: extras.usage,
    error: extras.error === null ? null : redactSecrets(extras.error),
    ...(messages.some(isSummary) && { summary: true }),
    ...(contextTokens !== undefined && { contextTokens }),
  };
}

/** The newest that the agent wrote. */
export function planOfTurn(
  messages: readonly EngineAssistantMessage[],
  partsOf: PartsOf,
): PlanPart | null {
  const plans = messages
    .flatMap(message => partsOf(message.id))
    .map(part => (part.type === 'tool' ? planOfCall(`${messages[0]?.id}:plan`, part) : null));
  return plans.findLast(plan => plan !== null) ?? null;
}

function partsOfTurn(
  messages: readonly EngineAssistantMessage[],
  partsOf: PartsOf,
  context: MappingContext,
  { permissions, knownFiles, request }: TurnExtras,
): readonly MessagePart[] {
  const cards = new TurnCards(permissions);
  const changes = fileChangesOf(request, messages);
  const parts = messages.flatMap(message => {
    const streaming = message.time.completed === undefined;
    const placed = inFolder(context, message.path?.cwd);
    return partsOf(message.id).flatMap<MessagePart>(part => {
      switch (part.type) {
        case 'text':
        case 'reasoning':
          return turnText(part, streaming) ?? [];
        case 'tool':
          return [...partsOfCall(part, placed, knownFiles), ...cards.takeOf(part.callID)];
        case 'patch':
          return mapPatchFiles(part, context, knownFiles, changes);
        default:
          return [];
      }
    });
  });
  return withoutRepeatedFiles([...parts, ...cards.takeAll()]);
}

/** A file that was written, patched and written again is one card; handing it over is another. */
function withoutRepeatedFiles(parts: readonly MessagePart[]): readonly MessagePart[] {
  const paths = new Set<string>();
  return parts.filter(part => {
    if (part.type !== 'file') return true;
    const isNew = !paths.has(part.path);
    paths.add(part.path);
    return isNew || part.sent === true;
  });
}

/** What the session holds after the turn: a message that failed or only began has counted nothing. */
function contextTokensOf(messages: readonly EngineAssistantMessage[]): number | undefined {
  const counted = messages.findLast(
    ({ tokens }) => tokens.input + tokens.output + tokens.cache.read > 0,
  );
  if (!counted) return undefined;
  const { input, output, reasoning, cache } = counted.tokens;
  return isSummary(counted) ? output : input + cache.read + cache.write + output + reasoning;
}

function isSummary(message: EngineAssistantMessage): boolean {
  return message.summary === true;
}
