import { useState } from 'react';
import {
  agentModelText,
  askingChatText,
  recordLabel,
} from '../../../src/application/decisions/decision-texts.ts';
import type { DecisionRecord } from '../../../src/domain/chats/chat-records.ts';
import { midnightBefore } from '../../../src/domain/chats/chat-rules.ts';
import { withoutRecommendedMark } from '../../../src/domain/decisions/question-text.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';
import './agent-decisions.css';

interface AgentDecisionsProps {
  readonly records: readonly DecisionRecord[];
  readonly now: number;
  /** Something still waits for the user: these stand back. */
  readonly folded: boolean;
}

/** What the user's agents have decided today, so that it can be looked over. */
export function AgentDecisions({ records, now, folded }: AgentDecisionsProps) {
  const t = useT();
  const [isOpen, setIsOpen] = useState(false);
  const today = midnightBefore(now, 0);
  const taken = records.filter(({ endedAt, by }) => endedAt >= today && by?.kind === 'agent');
  const count = taken.length;
  if (count === 0) return null;
  if (!folded) {
    const title = t('decisions.decidedByAgents');
    return (
      <section aria-label={title}>
        <h2 className="agent-decisions-title">
          {title} · {count}
        </h2>
        <Records records={taken} />
      </section>
    );
  }
  return (
    <div>
      <Button variant="text" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        {isOpen
          ? t('decisions.decidedByAgentsHide')
          : t('decisions.decidedByAgentsLink', { count })}
      </Button>
      {isOpen && <Records records={taken} />}
    </div>
  );
}

function Records({ records }: Pick<AgentDecisionsProps, 'records'>) {
  return (
    <ul className="agent-decisions">
      {records.map(record => (
        <RecordRow key={record.id} record={record} />
      ))}
    </ul>
  );
}

function RecordRow({ record }: { readonly record: DecisionRecord }) {
  const t = useT();
  const { chats } = useApp();
  const models = useStore(state => state.models);
  const { chatId, answer, by, reason } = record;
  const meta = [askingChatText(t, record)];
  if (by?.kind === 'agent') {
    meta.push(
      t('decisions.agentName', { name: by.name }),
      agentModelText(t, models, by.modelId, by.reasoningEffort),
    );
  }
  return (
    <li>
      <Icon name="bot" />
      <div className="selectable">
        <p>
          {recordLabel(t, record)} — {answer.map(withoutRecommendedMark).join(' / ')}
        </p>
        <p className="agent-decisions-meta">{meta.join(' · ')}</p>
        {reason && <p className="agent-decisions-meta">{reason}</p>}
      </div>
      <Button variant="text" size="sm" onClick={() => chats.selectChat(chatId)}>
        {t('decisions.openChat')}
      </Button>
    </li>
  );
}
