import type { ReasoningPart } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { Markdown } from '../../markdown/markdown.tsx';
import { StepFold } from '../step-fold.tsx';
import './reasoning-view.css';

/** What the model thought before it acted. */
export function ReasoningView({ part }: { readonly part: ReasoningPart }) {
  const t = useT();
  const { id, markdown, streaming = false } = part;
  return (
    <StepFold
      stateKey={`reasoning:${id}`}
      mark={<Icon name="sparkles" size={14} />}
      title={t(streaming ? 'chat.reasoningLive' : 'chat.reasoning')}
      live={streaming}
    >
      <Markdown windowed source={markdown} className="reasoning-view" />
    </StepFold>
  );
}
