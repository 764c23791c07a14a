import type { HeldDecision } from '../../../src/application/decisions/decision-answers.ts';
import { askingChatText } from '../../../src/application/decisions/decision-texts.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import { withoutRecommendedMark } from '../../../src/domain/decisions/question-text.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';
import './held-decision-banner.css';

/** The newest answer, for as long as it can be taken back. */
export function HeldDecisionBanner({ onUndo }: { readonly onUndo: (id: string) => void }) {
  const t = useT();
  const { decisions } = useApp();
  const held = useStore(state => state.decisionsHeld.at(-1));
  if (!held) return null;
  const undo = () => {
    decisions.takeBackDecision(held.id);
    onUndo(held.id);
  };
  return (
    <div className="held-decision" role="status">
      <Icon name="check" />
      <span className="held-decision-text">{heldText(t, held)}</span>
      <Button variant="text" size="sm" onClick={undo}>
        {t('decisions.held.undo')}
      </Button>
    </div>
  );
}

function heldText(t: Translator, held: HeldDecision): string {
  const { kind, label } = held;
  const chat = askingChatText(t, held);
  if (kind !== 'answer') return t(`decisions.held.${kind}`, { chat });
  return t('decisions.held.answer', { chat, answer: withoutRecommendedMark(label) });
}
