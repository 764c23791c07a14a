/** How the agent sums a turn up, and what it offers to do next. */
import type { RecapAction, RecapPart } from '../../../src/domain/chats/message-parts.ts';
import { useApp } from '../../app/app-context.tsx';
import { Button } from '../../kit/button.tsx';
import { Markdown } from '../../markdown/markdown.tsx';
import { useScopedState } from '../scoped-state.tsx';
import { PartActions } from './part-card.tsx';
import './recap-actions.css';

interface RecapActionsProps {
  readonly chatId: string;
  readonly part: RecapPart;
  /** It closes the chat's newest answer. */
  readonly latest: boolean;
  /** The user speaks to the agent that wrote it, and not to one above that. */
  readonly actionable: boolean;
}

type Offer = Extract<RecapAction, { kind: 'reply' | 'open_preview' }>;

interface SentReply {
  readonly index: number;
  readonly pending: boolean;
}

export function RecapActions({ chatId, part, latest, actionable }: RecapActionsProps) {
  const offers = latest && actionable ? part.actions.filter(isOffered) : [];
  return (
    <div className="recap">
      <Markdown source={part.recap} />
      {part.ask && <p className="recap-ask">{part.ask}</p>}
      {offers.length > 0 && <Offers chatId={chatId} partId={part.id} offers={offers} />}
    </div>
  );
}

interface OffersProps {
  readonly chatId: string;
  readonly partId: string;
  readonly offers: readonly Offer[];
}

function Offers({ chatId, partId, offers }: OffersProps) {
  const app = useApp();
  const [sent, setSent] = useScopedState<SentReply | null>(`recap:${partId}:reply`, null);

  const reply = async (index: number, text: string) => {
    setSent({ index, pending: true });
    const hasLeft = await app.toasts.guarded(app.chats.sendTo(chatId, text), false);
    setSent(hasLeft ? { index, pending: false } : null);
  };

  return (
    <PartActions>
      {offers.map((offer, index) => {
        const variant = index === 0 ? 'primary' : 'default';
        const isSent = sent?.index === index;
        return offer.kind === 'reply' ? (
          <Button
            key={index}
            variant={variant}
            icon={isSent ? 'check' : undefined}
            busy={isSent && sent.pending}
            disabled={sent !== null}
            onClick={() => reply(index, offer.text)}
          >
            {offer.label}
          </Button>
        ) : (
          <Button
            key={index}
            variant={variant}
            icon="globe"
            title={offer.url}
            onClick={() => app.openExternal(offer.url)}
          >
            {offer.label}
          </Button>
        );
      })}
    </PartActions>
  );
}

/** Changes, commits and the application's own previews need a workspace, which the window has not yet. */
function isOffered(action: RecapAction): action is Offer {
  return (
    action.kind === 'reply' || (action.kind === 'open_preview' && /^https?:/i.test(action.url))
  );
}
