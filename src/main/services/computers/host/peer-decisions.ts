/** The open questions and permission requests of this computer, as another one lists them. */

import { PEER_CHAT_TITLE_MAX } from '../../../../domain/computers/limits.ts';
import { PEER_DECISIONS_MAX, type PeerDecision } from '../../../../domain/computers/peer-views.ts';
import type { Decision } from '../../../../domain/decisions/decisions.ts';
import { cutText } from '../../../../shared/plain-text.ts';
import type { HostRights } from './host-rights.ts';
import type { PeerHost } from './peer-host.ts';

const SUMMARY_MAX = 500;

export function peerDecisions(
  host: Pick<PeerHost, 'decisions'>,
  rights: Pick<HostRights, 'isHostable'>,
): readonly PeerDecision[] {
  return host
    .decisions()
    .filter(({ chatId }) => rights.isHostable(chatId))
    .slice(0, PEER_DECISIONS_MAX)
    .map(decision => ({
      chatId: decision.chatId,
      chatTitle: cutText(decision.chatTitle, PEER_CHAT_TITLE_MAX),
      partId: decision.part.id,
      kind: decision.kind,
      summary: cutText(summaryOf(decision), SUMMARY_MAX),
      outsideSandbox: decision.kind === 'permission' && decision.part.outsideSandbox,
      askedAt: decision.askedAt,
    }));
}

function summaryOf(decision: Decision): string {
  if (decision.kind === 'question') return decision.part.questions[0]?.question ?? '';
  return `${decision.part.action} ${decision.part.resource}`;
}
