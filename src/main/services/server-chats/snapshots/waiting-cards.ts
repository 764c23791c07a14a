/** What the agents of a chat ask the user, as cards in its feed. */
import type { PermissionRule } from '../../../../domain/tasks/task-settings.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { permissionRequest, toolMetadata } from '../../opencode/engine-records.ts';
import type { MappingContext } from '../../opencode/mapping/mapping-context.ts';
import { mapPermission } from '../../opencode/mapping/permission.ts';
import { mapQuestion } from '../../opencode/mapping/question.ts';
import type { TurnCard } from '../../opencode/mapping/turn-cards.ts';
import type { HistoryRow } from '../../servers/session-history/session-history.ts';
import { type RemoteAgentDecisions, rememberedAnswerApplies } from '../agent-decisions.ts';
import type { ServerSession } from '../agent-protocol.ts';
import type { PermissionRequest, QuestionRequest } from '../pending-requests.ts';

export interface PlacedCard extends TurnCard {
  /** Undefined for the newest turn, whatever it is. */
  readonly messageId: string | undefined;
}

export interface WaitingCards {
  readonly cards: readonly PlacedCard[];
  /** The requests that the user has allowed beforehand, for the rest of the chat. */
  readonly granted: readonly string[];
}

export interface CardSources {
  readonly chatId: string;
  /** Of the chat itself. */
  readonly sessionId: string;
  readonly subagents: readonly ServerSession[];
  readonly rows: readonly HistoryRow[];
  readonly questions: readonly QuestionRequest[];
  readonly permissions: readonly PermissionRequest[];
  readonly rules: readonly PermissionRule[];
  readonly decisions: RemoteAgentDecisions;
  readonly log: (line: string) => void;
}

/** What is asked reads as the engine says it: a command is no path of ours. */
const ON_SERVER: MappingContext = { hostPath: () => null };

type Request = QuestionRequest | PermissionRequest;

export function waitingCards(sources: CardSources): WaitingCards {
  const { chatId, subagents, questions, permissions, rules, decisions } = sources;
  const isGranted = ({ permission, patterns }: PermissionRequest) =>
    decisions.granted(chatId, permission, patterns) &&
    rememberedAnswerApplies(rules, permission, patterns);
  const granted = permissions.filter(isGranted);
  return {
    granted: granted.map(({ id }) => id),
    cards: [
      ...questions.flatMap(request =>
        cardOf(sources, request, askedAt => {
          const asking = subagents.find(({ id }) => id === request.sessionID);
          return mapQuestion(request, askedAt, asking?.title);
        }),
      ),
      ...permissions
        .filter(request => !granted.includes(request))
        .flatMap(request =>
          cardOf(sources, request, () =>
            mapPermission(permissionRequest.parse(request), ON_SERVER),
          ),
        ),
    ],
  };
}

/** A request that can't be shown must not keep the user from the rest of the chat. */
function cardOf(
  sources: CardSources,
  request: Request,
  map: (askedAt: number) => TurnCard['part'],
): readonly PlacedCard[] {
  const { chatId, decisions, log } = sources;
  try {
    const part = map(decisions.observeDecision(chatId, request.id, request));
    decisions.rememberAnswer(chatId, request.id, part);
    return [{ part, ...placeOf(sources, request) }];
  } catch (error) {
    log(`remote: ${chatId}: request ${request.id} not shown: ${messageOf(error)}`);
    // Its content has changed: no answer to what the user saw will reach it.
    const part = decisions.answer(chatId, request.id);
    return part ? [{ part, ...placeOf(sources, request) }] : [];
  }
}

/** What a subagent asks stands at the step of the chat's own agent that led to it. */
function placeOf(
  { sessionId, subagents, rows }: CardSources,
  { sessionID, tool }: Request,
): Omit<PlacedCard, 'part'> {
  if (sessionID === sessionId) {
    const isKnown = rows.some(({ info }) => info.id === tool?.messageID);
    return { messageId: isKnown ? tool?.messageID : undefined, callID: tool?.callID };
  }
  const steps = rows.flatMap(({ parts }) => parts).filter(part => part.type === 'tool');
  let asking: string | undefined = sessionID;
  while (asking !== undefined && asking !== sessionId) {
    const step = steps.findLast(part => toolMetadata(part).sessionId === asking);
    if (step) return { messageId: step.messageID, callID: step.callID };
    asking = subagents.find(({ id }) => id === asking)?.parentID;
  }
  return { messageId: rows.findLast(({ info }) => info.role === 'assistant')?.info.id };
}
