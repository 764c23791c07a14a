/** The one decision that the inbox puts before the user. */
import type { ReactNode } from 'react';
import type { DecisionAnswer } from '../../../src/application/decisions/decision-answers.ts';
import { chatTarget, targetReachable } from '../../../src/application/tasks/task-places.ts';
import { permissionActionText } from '../../../src/application/texts/permission-texts.ts';
import {
  decisionTitle,
  supportsDecisionDelegation,
} from '../../../src/domain/decisions/decision-rules.ts';
import type {
  Decision,
  OpenPermission,
  OpenQuestion,
} from '../../../src/domain/decisions/decisions.ts';
import { splitQuestion } from '../../../src/domain/decisions/question-text.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { classNames } from '../../kit/class-names.ts';
import { IconLabel } from '../../kit/icon-label.tsx';
import { PermissionButtons } from '../cards/permission-buttons.tsx';
import { PermissionDetails } from '../cards/permission-details.tsx';
import { QuestionForm } from '../cards/question-form.tsx';
import { ServerOfflineNote } from '../cards/server-offline-note.tsx';
import { type AnswerGuard, ignoreHeldEnter } from '../cards/use-answer-guard.ts';
import { useCanAllowForChat } from '../cards/use-can-allow-for-chat.ts';
import { DecisionMeta } from './decision-meta.tsx';
import { DelegationMenu } from './delegation-menu.tsx';
import { DelegationRuleNote, DelegationState } from './delegation-state.tsx';
import '../cards/request-frame.css';
import './decision-card.css';

interface DecisionCardProps {
  readonly decision: Decision;
  readonly now: number;
  /** No answer is taken just now. */
  readonly waiting: boolean;
  readonly swallow: AnswerGuard['swallow'];
}

interface CardProps<Kind> extends DecisionCardProps {
  readonly decision: Kind & Decision;
  readonly offline: boolean;
  readonly answer: (answer: DecisionAnswer) => void;
}

const DIGITS = 9;

export function DecisionCard(props: DecisionCardProps) {
  const { decision } = props;
  const { decisions } = useApp();
  const offline = useStore(
    ({ remoteConnections }) => !targetReachable(decision.executionTarget, remoteConnections),
  );
  const answer = (given: DecisionAnswer) => decisions.answerDecision(decision, given);
  return decision.kind === 'question' ? (
    <QuestionDecision {...props} {...{ decision, offline, answer }} />
  ) : (
    <PermissionDecision {...props} {...{ decision, offline, answer }} />
  );
}

function QuestionDecision(props: CardProps<OpenQuestion>) {
  const { decision, now, waiting, swallow, offline, answer } = props;
  const t = useT();
  const { part, delegation, folder, executionTarget } = decision;
  const current = useStore(({ chats }) => chatTarget(chats, decision.chatId));
  const place = executionTarget?.kind === 'remote' ? executionTarget : (current ?? executionTarget);
  const [first, ...others] = part.questions;
  const isAlone = others.length === 0;
  const { context, ask } = splitQuestion(first?.question ?? '');
  const options = isAlone && first && !first.multiple ? first.options.length : 0;
  return (
    <article className="decision-card" aria-label={decisionTitle(decision)}>
      <DecisionMeta decision={decision} now={now} />
      <h2 className="selectable">{isAlone ? ask : first?.header || ask}</h2>
      {isAlone && context && <p className="decision-context selectable">{context}</p>}
      {delegation && <DelegationState delegation={delegation} part={part} />}
      {offline && <ServerOfflineNote />}
      <Answers swallow={swallow}>
        <QuestionForm
          part={part}
          busy={offline || delegation?.status === 'thinking'}
          waiting={waiting}
          advice={delegation?.status === 'unsure' ? delegation.suggestion : undefined}
          onAnswer={answers => answer({ kind: 'question', answers })}
        >
          {supportsDecisionDelegation(place) && <DelegationMenu decision={decision} />}
          <Button variant="text" disabled={offline} onClick={() => answer({ kind: 'dismiss' })}>
            {t('decisions.dismiss')}
          </Button>
        </QuestionForm>
      </Answers>
      {!supportsDecisionDelegation(place) && <DelegationRuleNote folder={folder} place={place} />}
      {!offline && options > 1 && (
        <p className="request-hint">
          {t('decisions.shortcuts', { count: Math.min(DIGITS, options) })}
        </p>
      )}
    </article>
  );
}

function PermissionDecision(props: CardProps<OpenPermission>) {
  const { decision, now, waiting, swallow, offline, answer } = props;
  const t = useT();
  const { part } = decision;
  const allowChat = useCanAllowForChat(part);
  const { action } = permissionActionText(t, part);
  return (
    <article className="decision-card" aria-label={action}>
      <DecisionMeta decision={decision} now={now} />
      <h2>{action}</h2>
      <PermissionDetails part={part} headed />
      {offline && <ServerOfflineNote />}
      <Answers swallow={swallow}>
        <PermissionButtons
          layout="options"
          allowChat={allowChat}
          busy={offline}
          waiting={waiting}
          onAnswer={given => answer({ kind: 'permission', decision: given })}
        />
      </Answers>
      <p className={classNames('request-hint', part.outsideSandbox && 'is-outside')}>
        <IconLabel icon="lock" text={t('decisions.onlyYou')} />
      </p>
    </article>
  );
}

interface AnswersProps extends Pick<DecisionCardProps, 'swallow'> {
  readonly children: ReactNode;
}

/** Takes no press that was meant for the decision before, nor a key that is still down from there. */
function Answers({ swallow, children }: AnswersProps) {
  return (
    <div onClickCapture={event => void swallow(event)} onKeyDownCapture={ignoreHeldEnter}>
      {children}
    </div>
  );
}
