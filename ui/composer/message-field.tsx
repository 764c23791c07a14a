/** Where a message is typed: the text, its keys, and the commands offered over it. */
import { type ClipboardEvent, type KeyboardEvent, type Ref, useId } from 'react';
import { composerKeyAction, popupListKeys } from '../../src/application/composer/composer-keys.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { SlashCommandPopup } from './slash-command-popup.tsx';
import { useCommandPopup } from './use-command-popup.ts';
import type { BoundDraft } from './use-draft.ts';
import { usePromptHistory } from './use-prompt-history.ts';
import './message-field.css';

interface MessageFieldProps {
  readonly ref: Ref<HTMLTextAreaElement>;
  readonly chat: ChatRecord | null;
  readonly draft: BoundDraft;
  readonly planning: boolean;
  readonly onSend: (now: boolean) => void;
}

export function MessageField({ ref, chat, draft, planning, onSend }: MessageFieldProps) {
  const t = useT();
  const { chatSettings, fileActions } = useApp();
  const popupId = useId();
  const popup = useCommandPopup(draft.text, draft.setText);
  const walkHistory = usePromptHistory(chat, draft.text, draft.setText);
  const label = t(chat ? 'composer.placeholderChat' : 'composer.placeholder');

  /** Answers whether the key has done something in place of what it usually does. */
  function takeKey({ nativeEvent }: KeyboardEvent): boolean {
    if (popupListKeys(nativeEvent, popup)) return true;
    const action = composerKeyAction(nativeEvent);
    if (action?.kind === 'history') return walkHistory(action.step);
    // A key that is still down has picked a command, or answered a request: it sends nothing.
    if (action?.kind === 'send' && !nativeEvent.repeat) onSend(action.now);
    if (action?.kind === 'togglePlan') void chatSettings.togglePlanMode();
    return action !== null;
  }

  async function pasteFiles(event: ClipboardEvent) {
    const files = [...event.clipboardData.files];
    if (files.length === 0) return;
    event.preventDefault();
    draft.addAttachments(await fileActions.attachFiles(files));
  }

  return (
    <>
      {popup && <SlashCommandPopup id={popupId} popup={popup} />}
      <textarea
        ref={ref}
        className="message-field"
        rows={1}
        value={draft.text}
        // React would write every letter there too, and the browser then undoes letter by letter.
        defaultValue=""
        placeholder={planning ? t('composer.placeholderPlan') : label}
        aria-label={label}
        aria-autocomplete="list"
        aria-controls={popup ? popupId : undefined}
        aria-activedescendant={popup ? `${popupId}-${popup.active}` : undefined}
        onChange={event => draft.setText(event.target.value)}
        onPaste={pasteFiles}
        onKeyDown={event => takeKey(event) && event.preventDefault()}
      />
    </>
  );
}
