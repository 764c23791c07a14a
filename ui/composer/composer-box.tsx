/** The draft with all that acts on it: its files, its text, and the bar from which it is sent. */
import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import { draftKeyOf } from '../../src/application/chats/draft-store.ts';
import { oversizeText } from '../../src/application/composer/oversize-text.ts';
import { isPlanMode } from '../../src/domain/agent/agents.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { isBusy } from '../../src/domain/chats/chat-rules.ts';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { FreeQuotaBanner } from '../models/free-quota-banner.tsx';
import { ComposerFoot } from '../tasks/composer-foot.tsx';
import type { SendRules } from '../tasks/use-send-rules.ts';
import { ComposerAttachments } from './attachments/composer-attachments.tsx';
import { DictationButton } from './dictation/dictation-button.tsx';
import { DictationError } from './dictation/dictation-error.tsx';
import { DictationStrip } from './dictation/dictation-strip.tsx';
import { useDictation } from './dictation/use-dictation.ts';
import { MessageField } from './message-field.tsx';
import { PlanChip } from './plan-chip.tsx';
import { SendButton, StopButton } from './send-button.tsx';
import { SendKeys } from './send-keys.tsx';
import { useDraft } from './use-draft.ts';
import './composer-box.css';

interface ComposerBoxProps {
  readonly chat: ChatRecord | null;
  readonly settings: TaskSettings;
  readonly rules: SendRules;
  readonly field: RefObject<HTMLTextAreaElement | null>;
  readonly autoFocus: boolean;
  /** Why plan mode can't be entered or left. */
  readonly planBlocked: string | undefined;
  /** What the agent may do. */
  readonly chips: ReactNode;
  /** What the task uses up, and its model. */
  readonly side: ReactNode;
}

export function ComposerBox(props: ComposerBoxProps) {
  const { chat, settings, rules, field, autoFocus, planBlocked, chips, side } = props;
  const { refused, banner, movedProject } = rules;
  const t = useT();
  const app = useApp();
  const draftKey = draftKeyOf(chat?.id);
  const draft = useDraft(draftKey);
  const box = useRef<HTMLDivElement>(null);
  const dictation = useDictation({ field, box, draftKey });
  const running = chat !== null && isBusy(chat.status);
  const planning = isPlanMode(settings);
  const hasContent = draft.text.trim() !== '' || draft.attachments.length > 0;
  const blockedMessage = rules.blockedMessage ?? oversizeText(t, draft);
  const canSend = hasContent && !refused && blockedMessage === null;
  const focusRequest = useStore(state => state.ui.composerFocus);

  // A draft that is shown again goes on at its end; later the caret stays where the user left it.
  useEffect(() => {
    const end = field.current?.value.length ?? 0;
    field.current?.setSelectionRange(end, end);
  }, [field]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each request gives the focus anew
  useEffect(() => {
    if (autoFocus) field.current?.focus();
  }, [autoFocus, field, focusRequest]);

  /** Whatever is pressed in the box, the user goes on typing afterwards. */
  function act(action: () => unknown) {
    action();
    field.current?.focus();
  }

  function send(now: boolean) {
    if (canSend) act(() => app.composerActions.send(draft.text, draft.attachments, now && running));
  }

  return (
    <>
      <div ref={box} className="composer-box">
        {banner && <FreeQuotaBanner {...banner} />}
        <ComposerAttachments
          attachments={draft.attachments}
          model={rules.model}
          onRemove={id => act(() => draft.removeAttachment(id))}
        />
        <MessageField
          ref={field}
          chat={chat}
          settings={settings}
          draft={draft}
          onSend={send}
          onEndDictation={dictation?.run ? () => dictation.stop(true) : undefined}
        />
        <div className="composer-box-bar">
          {dictation?.run ? (
            <DictationStrip run={dictation.run} onCancel={() => dictation.stop(false)} />
          ) : (
            <>
              {chips}
              <PlanChip
                planning={planning}
                blocked={planBlocked}
                onToggle={() => act(() => app.chatSettings.togglePlanMode())}
              />
            </>
          )}
          <div className="composer-box-side">
            {side}
            {dictation && <DictationButton dictation={dictation} />}
            {running && !hasContent ? (
              <StopButton onStop={() => act(() => app.chats.stop())} />
            ) : (
              <SendButton
                running={running}
                disabled={!canSend}
                blockedMessage={blockedMessage}
                onSend={() => send(false)}
              />
            )}
          </div>
        </div>
        {dictation?.error && (
          <DictationError error={dictation.error} onClose={dictation.dismissError} />
        )}
      </div>
      {running && hasContent && blockedMessage === null && <SendKeys />}
      <ComposerFoot
        blockedMessage={blockedMessage}
        freeBanner={banner !== null}
        newTask={movedProject === null ? null : () => app.chats.newChat(movedProject)}
      />
    </>
  );
}
