/** Decides what follows from each thing that the engine reports of its sessions. */

import { isRecord, ownValue } from '../../../../shared/unknown-values.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentApprovals } from '../permissions/agent-approvals.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';
import type { EventHandler, EventServices } from './event-handler.ts';
import { fileEdited } from './file-events.ts';
import {
  messageRemoved,
  messageUpdated,
  partDelta,
  partRemoved,
  partUpdated,
} from './message-events.ts';
import { permissionAsked, permissionReplied } from './permission-events.ts';
import { questionAsked, questionRejected, questionReplied } from './question-events.ts';
import {
  sessionCreated,
  sessionError,
  sessionIdle,
  sessionStatus,
  sessionUpdated,
  todoUpdated,
} from './session-events.ts';

/** As it arrives: nothing but the type is sure. */
export interface EngineEvent {
  readonly type: string;
  readonly properties?: unknown;
}

const HANDLERS: Readonly<Record<string, EventHandler>> = {
  'message.updated': messageUpdated,
  'message.part.updated': partUpdated,
  'message.part.delta': partDelta,
  'message.removed': messageRemoved,
  'message.part.removed': partRemoved,
  'todo.updated': todoUpdated,
  'permission.asked': permissionAsked,
  'permission.replied': permissionReplied,
  'question.asked': questionAsked,
  'question.replied': questionReplied,
  'question.rejected': questionRejected,
  'session.status': sessionStatus,
  'session.idle': sessionIdle,
  'session.created': sessionCreated,
  'session.updated': sessionUpdated,
  'session.error': sessionError,
  'file.edited': fileEdited,
};

export class AgentEvents {
  readonly #services: EventServices;

  constructor(context: AgentContext, sessions: AgentSessions, approvals: AgentApprovals) {
    this.#services = { context, sessions, approvals };
  }

  /** Never waits. Throws when the event is incomplete, and has changed nothing then. */
  handle({ type, properties }: EngineEvent): void {
    const handler = ownValue(HANDLERS, type);
    if (!handler) return;
    if (!isRecord(properties)) throw new Error('incomplete event properties');
    handler(this.#services, properties);
  }
}

/** What those need who bring the events: from the stream, or afterwards for what it missed. */
export interface EventPumpServices {
  readonly context: AgentContext;
  readonly sessions: AgentSessions;
  readonly events: AgentEvents;
}
