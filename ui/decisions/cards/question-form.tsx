import { type ReactNode, useState } from 'react';
import type { QuestionAnswers } from '../../../src/application/decisions/decision-answers.ts';
import type { QuestionPart } from '../../../src/domain/chats/message-parts.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { type AnswerDraft, QuestionField } from './question-field.tsx';
import { ignoreHeldEnter } from './use-answer-guard.ts';
import './question-form.css';

interface QuestionFormProps {
  readonly part: QuestionPart;
  readonly busy: boolean;
  readonly onAnswer: (answers: QuestionAnswers) => void;
  /** For each question the values that an agent would choose. */
  readonly advice?: readonly (readonly string[])[] | undefined;
  /** No answer is taken just now, and its controls have to show it. */
  readonly waiting?: boolean;
  /** Other ways out, beside the button that answers. */
  readonly children?: ReactNode;
}

const NO_ANSWER: AnswerDraft = { picked: [], own: '' };

/** Collects an answer to each question. What was picked for other questions doesn't carry over. */
export function QuestionForm(props: QuestionFormProps) {
  return <Form key={JSON.stringify([props.part.id, props.part.questions])} {...props} />;
}

function Form(props: QuestionFormProps) {
  const { part, busy, onAnswer, advice, waiting = false, children } = props;
  const { questions } = part;
  const t = useT();
  const [drafts, setDrafts] = useState(() => questions.map(() => NO_ANSWER));
  const answers = drafts.map(({ picked, own }) => (own.trim() ? [own.trim()] : picked));
  const complete = answers.every(answer => answer.length > 0);
  const single = questions.length === 1 && !questions[0]?.multiple;
  const submit = () => {
    if (complete && !busy) onAnswer(answers);
  };
  return (
    <div className="question-form" onKeyDownCapture={ignoreHeldEnter}>
      {questions.map((question, index) => (
        <QuestionField
          key={index}
          question={question}
          draft={drafts[index] ?? NO_ANSWER}
          disabled={busy}
          advice={advice?.[index] ?? []}
          waiting={waiting}
          legend={questions.length > 1}
          // The first one's header is the card's heading already.
          header={index > 0 ? question.header : ''}
          onChange={draft => setDrafts(drafts.with(index, draft))}
          onChoose={single ? value => onAnswer([[value]]) : undefined}
          onSubmit={submit}
        />
      ))}
      <div className="question-form-actions">
        {!single && (
          <Button variant="primary" icon="check" disabled={!complete || busy} onClick={submit}>
            {t('decisions.send')}
          </Button>
        )}
        {children}
      </div>
    </div>
  );
}
