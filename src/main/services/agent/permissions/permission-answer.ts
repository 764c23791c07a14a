import type { PermissionDecision, PermissionPart } from '../../../../domain/chats/message-parts.ts';
import type { PermissionAction } from '../../../../domain/permissions/permission-rules.ts';

export interface UserAnswer {
  readonly decision: PermissionDecision;
  readonly note: string;
}

export type GivenAnswer = UserAnswer & Pick<PermissionPart, 'noteLabel'>;

/** What the settings forbid stays forbidden, whatever the user has answered meanwhile. */
export function answerUnder(
  policy: PermissionAction,
  user: UserAnswer | null,
  tool: string,
): GivenAnswer {
  if (user && (policy !== 'deny' || user.decision === 'reject')) return user;
  if (policy !== 'deny') return { decision: 'once', note: '' };
  return tool === 'task'
    ? {
        decision: 'reject',
        note: 'Субагенты выключены в настройках задачи: выполни эту часть сам.',
        noteLabel: 'subagentsDisabled',
      }
    : {
        decision: 'reject',
        note: 'Действие запрещено текущими настройками задачи',
        noteLabel: 'policyDenied',
      };
}
