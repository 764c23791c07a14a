import { memo, type ReactNode } from 'react';
import type { MessagePart } from '../../../src/domain/chats/message-parts.ts';
import { PermissionCard } from '../../decisions/cards/permission-card.tsx';
import { QuestionCard } from '../../decisions/cards/question-card.tsx';
import { Markdown } from '../../markdown/markdown.tsx';
import type { PartOptions } from '../journal/render-part.ts';
import { PlanCard } from '../parts/plan-card.tsx';
import { ProposalCard } from '../parts/proposal-card.tsx';
import { ResultFileCard } from '../parts/result-file-card.tsx';
import { ShowInPaneButton } from '../parts/show-in-pane-button.tsx';
import { WidgetFrame } from '../parts/widget-frame.tsx';
import { ToolCard } from '../tools/tool-card.tsx';
import { ChapterDivider } from './feed-divider.tsx';
import { ReasoningView } from './reasoning-view.tsx';

interface PartViewProps extends PartOptions {
  readonly chatId: string;
  readonly part: MessagePart;
  readonly live: boolean;
  /** Its environment stopped before the answer was whole. */
  readonly interrupted: boolean;
  /** The user speaks to the agent that wrote it. */
  readonly actionable: boolean;
}

/** One part of an answer, by its kind. */
export const PartView = memo(function PartView({
  chatId,
  part,
  live,
  interrupted,
  actionable,
  embedded,
  compact,
  actionsOnly,
}: PartViewProps): ReactNode {
  switch (part.type) {
    case 'text':
      if (part.markdown.trim() === '') return null;
      return (
        <div aria-busy={part.streaming || undefined}>
          <Markdown windowed source={part.markdown} />
        </div>
      );
    case 'reasoning':
      return <ReasoningView part={part} />;
    case 'tool':
      return <ToolCard part={part} embedded={embedded} />;
    case 'plan':
      return <PlanCard part={part} live={live} />;
    case 'permission':
      return <PermissionCard chatId={chatId} part={part} />;
    case 'question':
      return <QuestionCard {...{ chatId, part, interrupted }} />;
    case 'file':
      return <ResultFileCard part={part} compact={compact} actionsOnly={actionsOnly} />;
    case 'chapter':
      return <ChapterDivider part={part} />;
    case 'show':
      return <ShowInPaneButton chatId={chatId} part={part} />;
    case 'widget':
      return <WidgetFrame chatId={chatId} part={part} />;
    case 'proposal':
      return <ProposalCard chatId={chatId} part={part} actionable={actionable} />;
    // Stands once, after all the rest.
    case 'recap':
      return null;
  }
});
