/** Another task that the agent noticed, which the user may start as a chat of its own. */
import type { ProposalPart } from '../../../src/domain/chats/message-parts.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { PartActions, PartCard } from './part-card.tsx';
import './proposal-card.css';

interface ProposalCardProps {
  readonly chatId: string;
  readonly part: ProposalPart;
  readonly actionable: boolean;
}

export function ProposalCard({ chatId, part, actionable }: ProposalCardProps) {
  const t = useT();
  const app = useApp();
  const { busy, run } = useAction({ exclusive: true });

  const start = async () => {
    const isStillHere = app.navigation.claim();
    const chat = await app.toasts.guarded(app.ports.agent.startProposal(chatId, part.id), null);
    if (chat && isStillHere()) app.chats.selectChat(chat.id);
  };

  const heading = (
    <>
      <span className="proposal-label">{t('chat.proposal.label')}</span> {part.title}
    </>
  );
  return (
    <PartCard
      aria-label={t('chat.proposal.title', { title: part.title })}
      icon="plus"
      heading={heading}
    >
      <p className="proposal-brief">{part.brief}</p>
      {actionable && (
        <PartActions>
          <Button variant="primary" busy={busy} onClick={() => run(start)}>
            {t('chat.proposal.start')}
          </Button>
        </PartActions>
      )}
    </PartCard>
  );
}
