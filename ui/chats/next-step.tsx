import { isPlanMode } from '../../src/domain/agent/agents.ts';
import type { ChatRecord, MessageRecord } from '../../src/domain/chats/chat-records.ts';
import { useApp } from '../app/app-context.tsx';
import { useAction } from '../app/use-action.ts';
import { useT } from '../app/use-t.ts';
import { useFocusComposer } from '../composer/use-focus-composer.ts';
import { usePeerChat } from '../computers/peer-chat-context.ts';
import { Button } from '../kit/button.tsx';
import { Icon } from '../kit/icon.tsx';
import './next-step.css';

interface NextStepProps {
  readonly chat: ChatRecord;
  readonly last: MessageRecord | undefined;
  readonly undone: boolean;
}

/** The way on from an answer that was cut off, or from a plan that is ready. */
export function NextStep({ chat, last, undone }: NextStepProps) {
  const t = useT();
  const { chats, chatSettings } = useApp();
  const { busy, run } = useAction({ exclusive: true });
  const focusComposer = useFocusComposer();
  const disabled = usePeerChat()?.canWrite === false;
  if (last?.role !== 'assistant') return null;
  // The button goes once it is pressed, and would leave the keyboard nowhere.
  const take = (step: () => Promise<unknown>) => {
    focusComposer();
    return run(step);
  };
  if (chat.status === 'error' && last.interrupted && !undone) {
    const goOn = () => take(() => chats.continueTask(chat.id, t('chat.continueText')));
    return (
      <Button
        className="next-step"
        size="sm"
        icon="play"
        busy={busy}
        disabled={disabled}
        onClick={goOn}
      >
        {t('chat.continueTask')}
      </Button>
    );
  }
  if (chat.status !== 'done' || !isPlanMode(chat.settings)) return null;
  const execute = () => take(() => chatSettings.executePlan(chat.id, t('chat.plan.executeText')));
  return (
    <div className="next-step next-step-plan" role="status">
      <Icon name="list" />
      <p>{t('chat.plan.executeHint')}</p>
      <Button variant="primary" icon="play" busy={busy} disabled={disabled} onClick={execute}>
        {t('chat.plan.execute')}
      </Button>
    </div>
  );
}
