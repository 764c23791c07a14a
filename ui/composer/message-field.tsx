/** Where a message is typed: the text, its keys, and what is offered over it. */
import {
  type ClipboardEvent,
  type KeyboardEvent,
  type RefObject,
  type SyntheticEvent,
  useId,
  useState,
} from 'react';
import { composerKeyAction, popupListKeys } from '../../src/application/composer/composer-keys.ts';
import { isPlanMode } from '../../src/domain/agent/agents.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { usePeerChat } from '../computers/peer-chat-context.ts';
import { MentionList } from './mentions/mention-list.tsx';
import { useMentions } from './mentions/use-mentions.ts';
import { SlashCommandPopup } from './slash-command-popup.tsx';
import { useCommandPopup } from './use-command-popup.ts';
import type { BoundDraft } from './use-draft.ts';
import { usePromptHistory } from './use-prompt-history.ts';
import './message-field.css';

interface MessageFieldProps {
  readonly ref: RefObject<HTMLTextAreaElement | null>;
  readonly chat: ChatRecord | null;
  readonly draft: BoundDraft;
  readonly settings: TaskSettings;
  readonly onSend: (now: boolean) => void;
  /** Given while the user dictates. */
  readonly onEndDictation: (() => void) | undefined;
}

export function MessageField(props: MessageFieldProps) {
  const { ref, chat, draft, settings, onSend, onEndDictation } = props;
  const t = useT();
  const { chatSettings, fileActions } = useApp();
  const popupId = useId();
  const [caret, setCaret] = useState<number | null>(null);
  const commands = useCommandPopup(draft.text, draft.setText);
  const mentions = useMentions({ field: ref, caret, chat, settings, draft });
  const popup = commands ?? mentions;
  const walkHistory = usePromptHistory(chat, draft.text, draft.setText);
  const peer = usePeerChat();
  const label = peer
    ? t(peer.drive ? 'peers.messagePlaceholder' : 'peers.viewOnly', { name: peer.deviceName })
    : t(chat ? 'composer.placeholderChat' : 'composer.placeholder');

  /** Answers whether the key has done something in place of what it usually does. */
  function takeKey({ nativeEvent }: KeyboardEvent): boolean {
    const action = composerKeyAction(nativeEvent, onEndDictation !== undefined);
    if (action?.kind === 'endDictation') {
      onEndDictation?.();
      return true;
    }
    if (popupListKeys(nativeEvent, popup)) return true;
    if (action?.kind === 'history') return walkHistory(action.step);
    // A key that is still down has picked a command, or answered a request: it sends nothing.
    if (action?.kind === 'send' && !nativeEvent.repeat) onSend(action.now);
    if (action?.kind === 'togglePlan') void chatSettings.togglePlanMode();
    return action !== null;
  }

  const followCaret = ({ currentTarget }: SyntheticEvent<HTMLTextAreaElement>) =>
    setCaret(currentTarget.selectionStart);

  async function pasteFiles(event: ClipboardEvent) {
    const files = [...event.clipboardData.files];
    if (files.length === 0) return;
    event.preventDefault();
    draft.addAttachments(await fileActions.attachFiles(files));
  }

  return (
    <>
      {commands && <SlashCommandPopup id={popupId} popup={commands} />}
      {!commands && mentions && <MentionList id={popupId} popup={mentions} />}
      <textarea
        ref={ref}
        className="message-field"
        rows={1}
        value={draft.text}
        // React would write every letter there too, and the browser then undoes letter by letter.
        defaultValue=""
        placeholder={isPlanMode(settings) ? t('composer.placeholderPlan') : label}
        aria-label={label}
        aria-autocomplete="list"
        aria-controls={popup ? popupId : undefined}
        aria-activedescendant={popup?.count ? `${popupId}-${popup.active}` : undefined}
        onChange={event => {
          draft.setText(event.target.value);
          followCaret(event);
        }}
        onSelect={followCaret}
        onFocus={followCaret}
        // Who comes back from another window goes on with the same mention.
        onBlur={() => document.hasFocus() && setCaret(null)}
        onPaste={pasteFiles}
        onKeyDown={event => takeKey(event) && event.preventDefault()}
      />
    </>
  );
}
