/** Ties a screen to one draft. The words live in the application: they outlast the screen. */
import { useSyncExternalStore } from 'react';
import type { Draft } from '../../src/application/chats/draft-store.ts';
import type { MessageAttachment } from '../../src/domain/chats/chat-records.ts';
import { useApp } from '../app/app-context.tsx';

export interface BoundDraft extends Draft {
  setText(text: string): void;
  addAttachments(added: readonly MessageAttachment[]): void;
  removeAttachment(id: string): void;
}

export function useDraft(key: string): BoundDraft {
  const { drafts } = useApp();
  const draft = useSyncExternalStore(drafts.subscribe, () => drafts.get(key));
  return {
    ...draft,
    setText: text => drafts.set(key, { text }),
    addAttachments: added => drafts.attach(key, added),
    removeAttachment: id =>
      drafts.set(key, ({ attachments }) => ({
        attachments: attachments.filter(attachment => attachment.id !== id),
      })),
  };
}
