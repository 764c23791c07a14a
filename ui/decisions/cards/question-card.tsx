/** Where the user answers what the agent wants to know, and later reads what was answered. */
import { answersText } from '../../../src/application/decisions/decision-answers.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import type { QuestionPart } from '../../../src/domain/chats/message-parts.ts';
import { optionViews } from '../../../src/domain/decisions/question-text.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { type PeerChatAccess, usePeerChat } from '../../computers/peer-chat-context.ts';
import { Button } from '../../kit/button.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import { Badge } from '../../kit/status-marks.tsx';
import { PeerLock } from './peer-lock.tsx';
import { QuestionText } from './question-field.tsx';
import { QuestionForm } from './question-form.tsx';
import { RequestFrame, RequestRecord } from './request-frame.tsx';
import { ServerOfflineNote, useServerOffline } from './server-offline-note.tsx';
import { useSingleAnswer } from './use-single-answer.ts';

interface QuestionCardProps {
  readonly chatId: string;
  readonly part: QuestionPart;
  /** Its environment stopped. Otherwise the user has stopped the agent, as the answer's end tells. */
  readonly interrupted: boolean;
}

export function QuestionCard({ chatId, part, interrupted }: QuestionCardProps) {
  const peer = usePeerChat();
  if (part.answers !== null || part.dismissed || part.expired) {
    return <QuestionRecord {...{ part, interrupted }} />;
  }
  if (peer) return <PeerQuestion key={part.id} part={part} peer={peer} />;
  return <OpenQuestion key={part.id} chatId={chatId} part={part} />;
}

function OpenQuestion({ chatId, part }: Omit<QuestionCardProps, 'interrupted'>) {
  const t = useT();
  const app = useApp();
  const { decisions } = app;
  const { given, give } = useSingleAnswer();
  const offline = useServerOffline(chatId);
  const busy = given || offline;
  const [first, ...others] = part.questions;
  return (
    <RequestFrame
      icon="split"
      heading={first?.header || t('chat.question.title')}
      mark={part.subagent && <Badge>{t('decisions.subagent', { name: part.subagent })}</Badge>}
    >
      {first && others.length === 0 && <QuestionText text={first.question} />}
      {offline && <ServerOfflineNote />}
      <QuestionForm
        part={part}
        busy={busy}
        onAnswer={answers => give(() => decisions.answerQuestion(chatId, part.id, answers))}
      >
        <Button
          variant="text"
          disabled={busy}
          onClick={() => give(() => decisions.dismissQuestion(chatId, part.id))}
        >
          {t('decisions.dismiss')}
        </Button>
        <Button variant="text" icon="split" onClick={() => app.showView('decisions')}>
          {t('chat.question.inDecisions')}
        </Button>
      </QuestionForm>
    </RequestFrame>
  );
}

interface PeerQuestionProps {
  readonly part: QuestionPart;
  readonly peer: PeerChatAccess;
}

/** From another computer it can be answered; everything else is done there. */
function PeerQuestion({ part, peer }: PeerQuestionProps) {
  const t = useT();
  const { given, give } = useSingleAnswer();
  const [first, ...others] = part.questions;
  return (
    <RequestFrame icon="split" heading={first?.header || t('chat.question.title')}>
      {first && others.length === 0 && <QuestionText text={first.question} />}
      {peer.drive && peer.online ? (
        <QuestionForm
          part={part}
          busy={given}
          onAnswer={answers =>
            give(async () => (await peer.answerQuestion(part.id, answers)) !== null)
          }
        />
      ) : (
        <PeerLock peer={peer} />
      )}
    </RequestFrame>
  );
}

function QuestionRecord({ part, interrupted }: Omit<QuestionCardProps, 'chatId'>) {
  const t = useT();
  return (
    <RequestRecord
      id={part.id}
      {...outcomeOf(t, part)}
      summary={summaryOf(part)}
      below={
        part.expired &&
        interrupted && <p className="request-hint">{t('chat.question.expiredHint')}</p>
      }
    >
      {part.questions.map(({ question }, index) => (
        <div key={index} className="question-text selectable">
          <p>{question}</p>
          {/* The line above has room for the beginning of an answer only. */}
          <p className="question-context">{shownAnswers(part)[index]?.join(', ')}</p>
        </div>
      ))}
    </RequestRecord>
  );
}

function outcomeOf(t: Translator, part: QuestionPart): { icon: IconName; status: string } {
  const { expired, dismissed, answeredBy } = part;
  if (expired) return { icon: 'clock', status: t('chat.question.expired') };
  if (dismissed) return { icon: 'split', status: t('chat.question.dismissed') };
  if (answeredBy?.kind !== 'agent') return { icon: 'split', status: t('chat.question.answered') };
  return { icon: 'bot', status: t('chat.question.answeredBy', { name: answeredBy.name }) };
}

function summaryOf(part: QuestionPart): string {
  const answers = shownAnswers(part);
  return answers.flat().length > 0 ? answersText(answers) : (part.questions[0]?.header ?? '');
}

/** Options read as they did on their buttons. */
function shownAnswers({ questions, answers }: QuestionPart): readonly (readonly string[])[] {
  return (answers ?? []).map((given, index) => {
    const options = optionViews(questions[index] ?? { options: [] });
    return given.map(text => options.find(({ value }) => value === text)?.label ?? text);
  });
}
