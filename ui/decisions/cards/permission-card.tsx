/** Where the user allows or refuses what the agent wants to do, and later reads what was decided. */
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import {
  permissionActionText,
  permissionNoteText,
} from '../../../src/application/texts/permission-texts.ts';
import { PERMISSION_NOTE_MAX } from '../../../src/domain/chats/message-limits.ts';
import type {
  PermissionDecision,
  PermissionPart,
} from '../../../src/domain/chats/message-parts.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { useFocusComposer } from '../../composer/use-focus-composer.ts';
import { usePeerChat } from '../../computers/peer-chat-context.ts';
import { isEditableTarget } from '../../kit/editable-target.ts';
import { Icon } from '../../kit/icon.tsx';
import { StatusIcon } from '../../kit/status-marks.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { PeerPermission } from './peer-permission.tsx';
import { PermissionButtons } from './permission-buttons.tsx';
import { PermissionDetails } from './permission-details.tsx';
import { RequestFrame, RequestRecord } from './request-frame.tsx';
import { ServerOfflineNote, useServerOffline } from './server-offline-note.tsx';
import { useAnswerFocus } from './use-answer-focus.ts';
import { cancel } from './use-answer-guard.ts';
import { useCanAllowForChat } from './use-can-allow-for-chat.ts';
import { useSingleAnswer } from './use-single-answer.ts';
import './permission-card.css';

interface PermissionCardProps {
  readonly chatId: string;
  readonly part: PermissionPart;
}

export function PermissionCard({ chatId, part }: PermissionCardProps) {
  const peer = usePeerChat();
  if (part.decision !== null || part.expired) return <PermissionRecord part={part} />;
  if (peer) return <PeerPermission key={part.id} part={part} peer={peer} />;
  return <OpenPermission key={part.id} chatId={chatId} part={part} />;
}

function OpenPermission({ chatId, part }: PermissionCardProps) {
  const t = useT();
  const { decisions } = useApp();
  const focusComposer = useFocusComposer();
  const card = useRef<HTMLElement>(null);
  const { guarded, focus, swallow } = useAnswerFocus(card);
  const { given, give } = useSingleAnswer();
  const offline = useServerOffline(chatId);
  const allowChat = useCanAllowForChat(part);
  const [note, setNote] = useState(part.note);
  const { outsideSandbox } = part;

  // What leaves the sandbox is never one stray key away.
  useLayoutEffect(() => {
    if (!outsideSandbox) focus();
  }, [outsideSandbox, focus]);

  const answer = (decision: PermissionDecision) => {
    if (!offline) give(() => decisions.answerPermission(chatId, part.id, decision, note));
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing || isEditableTarget(event.target)) return;
    // Whoever types here believes to be writing a message, and their next blank would answer.
    // At once, so that the very letter that gave them away is written there too.
    if (writesSign(event)) return flushSync(focusComposer);
    const decision = shortcutDecision(event);
    if (!decision && event.key !== 'Enter' && event.key !== ' ') return;
    // A key that is still down from the request before would answer this one unread.
    if (event.repeat || broughtIntoSight(event)) return cancel(event);
    if (swallow(event) || !decision) return;
    cancel(event);
    answer(decision);
  };

  return (
    <RequestFrame
      ref={card}
      icon={outsideSandbox ? 'monitor' : 'hand'}
      heading={t('chat.permission.title')}
      mark={
        outsideSandbox && (
          <StatusIcon icon="alertTriangle" tone="warn" label={t('chat.permission.outside')} />
        )
      }
      onKeyDown={onKeyDown}
    >
      <PermissionDetails part={part} />
      {offline && <ServerOfflineNote />}
      <TextField
        className="permission-note"
        label={t('chat.permission.note')}
        placeholder={t('chat.permission.notePlaceholder')}
        maxLength={PERMISSION_NOTE_MAX}
        disabled={offline}
        readOnly={given}
        value={note}
        onChange={event => setNote(event.target.value)}
      />
      <PermissionButtons
        allowChat={allowChat}
        busy={given || offline}
        waiting={guarded}
        onAnswer={(decision, press) => swallow(press) || answer(decision)}
      />
      {!offline && <p className="request-hint">{t('chat.permission.shortcut')}</p>}
    </RequestFrame>
  );
}

/** The focus came without scrolling: who reads further up and presses Space hasn't seen the card. */
function broughtIntoSight({ target, currentTarget: card }: KeyboardEvent): boolean {
  if (!(target instanceof Element)) return false;
  const show = (element: Element) =>
    element.scrollIntoView({ block: 'nearest', behavior: 'instant' });
  const { top, height } = target.getBoundingClientRect();
  show(target);
  if (Math.abs(target.getBoundingClientRect().top - top) < height) return false;
  // The button alone doesn't tell what it allows; of a card too tall for the window, its end shows.
  show(card);
  show(target);
  return true;
}

function writesSign({ key, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return /^\S$/u.test(key) && !ctrlKey && !metaKey;
}

function shortcutDecision({ key, ctrlKey, metaKey }: KeyboardEvent): PermissionDecision | null {
  if (!ctrlKey && !metaKey) return null;
  if (key === 'Enter') return 'once';
  return key === 'Backspace' ? 'reject' : null;
}

function PermissionRecord({ part }: { readonly part: PermissionPart }) {
  const t = useT();
  const decision = part.expired ? null : part.decision;
  const note = permissionNoteText(t, part);
  return (
    <RequestRecord
      id={part.id}
      icon={decision === null ? 'clock' : decision === 'reject' ? 'x' : 'shieldCheck'}
      status={t(decision ? `chat.permission.decided.${decision}` : 'chat.permission.expired')}
      summary={permissionActionText(t, part).action}
      below={
        <>
          {part.expired && <p className="request-hint">{t('chat.permission.expiredHint')}</p>}
          {note && (
            <p className="request-hint">
              <Icon name="pencil" size={12} />
              <span className="selectable">{note}</span>
            </p>
          )}
        </>
      }
    >
      <PermissionDetails part={part} />
    </RequestRecord>
  );
}
