import { answersText } from '../../../src/application/decisions/decision-answers.ts';
import { agentModelText } from '../../../src/application/decisions/decision-texts.ts';
import type { QuestionPart } from '../../../src/domain/chats/message-parts.ts';
import { decisionScope } from '../../../src/domain/decisions/decision-scopes.ts';
import type { Delegation } from '../../../src/domain/decisions/decisions.ts';
import { optionViews } from '../../../src/domain/decisions/question-text.ts';
import type { ExecutionTarget } from '../../../src/domain/tasks/task-settings.ts';
import { ownValue } from '../../../src/shared/unknown-values.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Spinner } from '../../kit/spinner.tsx';

interface DelegationStateProps {
  readonly delegation: Delegation;
  readonly part: QuestionPart;
}

/** What the agent makes of it that was asked to answer for the user. */
export function DelegationState({ delegation, part }: DelegationStateProps) {
  const t = useT();
  const models = useStore(state => state.models);
  const { name, modelId, reasoningEffort, status, reason } = delegation;
  if (status === 'thinking') {
    return (
      <p className="delegation" role="status">
        <Spinner />
        <span>
          {t('decisions.thinking', { name })} ·{' '}
          {agentModelText(t, models, modelId, reasoningEffort)}
        </span>
      </p>
    );
  }
  const advice = status === 'unsure' ? adviceText(part, delegation.suggestion) : '';
  return (
    <div className="delegation">
      <Icon name={status === 'failed' ? 'alertCircle' : 'bot'} />
      <div>
        <strong>{t(`decisions.${status}`, { name })}</strong>
        {reason && <p className="selectable">{reason}</p>}
        {status === 'failed' && <p>{t('decisions.failedHint')}</p>}
        {advice && <p className="selectable">{t('decisions.advice', { answer: advice })}</p>}
      </div>
    </div>
  );
}

/** Options read as they do on their buttons. */
function adviceText({ questions }: QuestionPart, suggestion: readonly (readonly string[])[]) {
  const labels = suggestion.map((values, index) => {
    const options = optionViews(questions[index] ?? { options: [] });
    return values.map(value => options.find(option => option.value === value)?.label ?? value);
  });
  return labels.flat().length > 0 ? answersText(labels) : '';
}

interface DelegationRuleNoteProps {
  readonly folder: string | null;
  readonly place: ExecutionTarget | undefined;
}

/** Questions of tasks on servers are the user's own, whatever was agreed before. */
export function DelegationRuleNote({ folder, place }: DelegationRuleNoteProps) {
  const t = useT();
  const { decisions } = useApp();
  const hasRule = useStore(
    ({ settings }) => ownValue(settings.decisionAgents, decisionScope(folder, place)) !== undefined,
  );
  if (!hasRule) return <p className="request-hint">{t('decisions.error.remoteDelegation')}</p>;
  return (
    <p className="request-hint">
      {t('decisions.remoteRuleInactive')}{' '}
      <Button
        variant="text"
        size="sm"
        onClick={() => decisions.setDecisionAgent(folder, null, place)}
      >
        {t('decisions.alwaysOff')}
      </Button>
    </p>
  );
}
