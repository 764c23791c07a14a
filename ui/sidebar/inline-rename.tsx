/** A title that is edited where it stands. */
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { CHAT_TITLE_LIMIT } from '../../src/domain/chats/chat-titles.ts';
import { useOnceGuard } from '../app/once-guard.ts';
import { useT } from '../app/use-t.ts';
import './inline-rename.css';

interface InlineRenameProps {
  readonly title: string;
  readonly depth: number;
  /** Called once; null when there is no new title. */
  readonly onFinish: (title: string | null, byKey: boolean) => void;
}

export function InlineRename({ title, depth, onFinish }: InlineRenameProps) {
  const t = useT();
  const field = useRef<HTMLInputElement>(null);
  const once = useOnceGuard();
  // A title that the agent finds meanwhile neither replaces what is typed nor is replaced by the old one.
  const [initial] = useState(title);

  useLayoutEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, []);

  const finish = (typed: string, byKey: boolean) => {
    const text = typed.trim();
    once(() => onFinish(text === '' || text === initial.trim() ? null : text, byKey));
  };

  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // The key would go on to press the row that gets the focus back.
    event.preventDefault();
    event.stopPropagation();
    finish(event.key === 'Enter' ? event.currentTarget.value : initial, true);
  };

  return (
    <input
      ref={field}
      className="inline-rename"
      style={{ '--sidebar-depth': depth }}
      aria-label={t('common.rename')}
      defaultValue={initial}
      maxLength={CHAT_TITLE_LIMIT}
      onKeyDown={onKeyDown}
      onBlur={event => finish(event.currentTarget.value, false)}
    />
  );
}
