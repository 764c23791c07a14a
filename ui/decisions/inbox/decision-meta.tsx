import { askingChatText } from '../../../src/application/decisions/decision-texts.ts';
import { waitText } from '../../../src/application/decisions/wait-text.ts';
import { folderName } from '../../../src/application/projects/derive-projects.ts';
import type { Decision } from '../../../src/domain/decisions/decisions.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { PlaceBadge } from '../../frame/place-badge.tsx';
import { Button } from '../../kit/button.tsx';

interface DecisionMetaProps {
  readonly decision: Decision;
  readonly now: number;
}

/** Who asks, and how long that has stood still. */
export function DecisionMeta({ decision, now }: DecisionMetaProps) {
  const t = useT();
  const { chats } = useApp();
  const connections = useStore(state => state.remoteConnections);
  const { chatId, folder, subagent, askedAt, executionTarget } = decision;
  const isRemote = executionTarget?.kind === 'remote';
  const names = [
    folder && folderName(folder),
    askingChatText(t, decision),
    subagent && t('decisions.subagent', { name: subagent }),
  ];
  const time = waitText(t, Math.max(0, now - askedAt));
  return (
    <div className="decision-meta">
      <span className="decision-meta-place">
        <PlaceBadge target={executionTarget} {...{ connections }} compact={!isRemote} showLocal />
        <span>{names.filter(Boolean).join(' · ')}</span>
      </span>
      <span className="decision-meta-wait">
        {t(subagent === null ? 'decisions.blocksTask' : 'decisions.blocksSubagent', { time })}
      </span>
      <Button
        variant="text"
        iconRight="arrowRight"
        className="decision-meta-open"
        onClick={() => chats.selectChat(chatId)}
      >
        {t('decisions.openChat')}
      </Button>
    </div>
  );
}
