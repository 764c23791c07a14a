/** The notes that agents keep, in one of their scopes. */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { MemoryScope } from '../../../src/application/knowledge/knowledge-controller.ts';
import {
  awaitSerialSaves,
  saveSerially,
  saveUnlessOvertaken,
} from '../../../src/application/knowledge/serial-saves.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { formatBytes } from '../../../src/application/texts/formats.ts';
import { memoryFileName } from '../../../src/domain/memory/memory-files.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useOptimisticResource } from '../../app/use-optimistic-resource.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { Item, ItemList } from '../parts/item-list.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { useDeleteConfirm } from '../parts/use-delete-confirm.tsx';
import { MemoryFileEditor, type OpenNote } from './memory-file-editor.tsx';
import { NewNote } from './new-note.tsx';
import { useDraft } from './use-draft.ts';
import { useSaveOnClose } from './use-save-on-close.ts';

interface MemoryFilesProps {
  readonly scope: MemoryScope;
  /** Draws the choice of the scope, which waits while a note is busy or has edits. */
  readonly renderScope: (busy: boolean, edited: boolean) => ReactNode;
}

export function MemoryFiles({ scope, renderScope }: MemoryFilesProps) {
  const t = useT();
  const app = useApp();
  const { knowledge, toasts } = app;
  const drafts = knowledge.memoryDraftStore(scope);
  const files = useOptimisticResource(app, `memory:${scope}`, () =>
    knowledge.listMemoryFiles(scope),
  );
  const { busy, run } = useAction({
    exclusive: true,
    onError: text => toasts.toast(text, 'error'),
  });
  const deletion = useDeleteConfirm();
  const [note, setNote] = useState<OpenNote | null>(null);
  const [newName, setNewName] = useState('');
  const editor = useRef<HTMLTextAreaElement>(null);
  const opener = useRef<Element | null>(null);
  const draft = useDraft(drafts, note?.name ?? '');
  const isEdited = draft !== undefined;

  const write = (name: string) => (text: string) => knowledge.writeMemoryFile(name, text, scope);

  const open = (name: string) => {
    if (isEdited) return toasts.toastKey('memory.unsaved');
    opener.current = document.activeElement;
    return void run(async () => {
      const isSaved = await awaitSerialSaves(drafts, name);
      const listed = (isSaved ? await files.refresh() : null) ?? files.value ?? [];
      const text = await knowledge.readMemoryFile(name, scope);
      const size = listed.find(file => file.name === name)?.bytes ?? 0;
      const isRead = text !== null && (text !== '' || size === 0);
      if (!isRead) toasts.toastKey('memory.readFailed', 'error');
      if (!isRead && !drafts.has(name)) return;
      if (isRead && drafts.get(name)?.text === text) drafts.set(name, null);
      setNote({ name, baseline: isRead ? text : null });
      setNewName(typed => (memoryFileName(typed) === memoryFileName(name) ? '' : typed));
    });
  };

  const reopen = useEffectEvent(() => {
    const [left] = drafts.paths();
    if (left !== undefined) open(left);
  });
  useEffect(() => reopen(), []);

  const shownName = note?.name;
  useEffect(() => {
    if (shownName === undefined) return;
    const { activeElement } = document;
    const isFree = activeElement === opener.current || activeElement === document.body;
    if (isFree) editor.current?.focus();
    editor.current?.scrollIntoView({ block: 'nearest' });
  }, [shownName]);

  useSaveOnClose(
    () => {
      const isOurs = draft && note && note.baseline === draft.base && draft.text.trim() !== '';
      return isOurs ? draft.text : null;
    },
    text => {
      const name = note?.name ?? '';
      const read = () => knowledge.readMemoryFile(name, scope);
      return saveUnlessOvertaken(drafts, name, text, { read, write: write(name) });
    },
  );

  const remove = (name: string) =>
    void run(async () => {
      if (!(await knowledge.writeMemoryFile(name, '', scope))) return;
      toasts.toastKey('memory.fileRemoved');
      setNote(shown => (shown?.name === name ? null : shown));
      await files.refresh();
    });

  return (
    <SettingsGroup title={t('memory.files')} hint={t('memory.filesHint')}>
      {renderScope(busy, isEdited)}
      {files.error !== null && (
        <RetryCallout icon="refresh" retry={() => void files.refresh().catch(() => {})}>
          {errorMessageText(t, files.error)}
        </RetryCallout>
      )}
      {files.loading && !files.value && <LoadingBox label={t('common.loading')} />}
      {files.value?.length === 0 && <p className="setting-hint">{t('memory.empty')}</p>}
      {files.value && files.value.length > 0 && (
        <ItemList label={t('memory.files')}>
          {files.value.map(({ name, bytes }) => (
            <Item key={name} icon="file" title={name} description={formatBytes(bytes, t.language)}>
              <IconButton
                icon="pencil"
                size="sm"
                label={t('memory.editFile', { name })}
                disabled={busy}
                onClick={() => open(name)}
              />
              <IconButton
                icon="trash"
                size="sm"
                label={`${t('memory.removeFile')}: ${name}`}
                disabled={busy}
                onClick={() => {
                  if (isEdited) toasts.toastKey('memory.unsaved');
                  else deletion.ask(name, () => remove(name));
                }}
              />
            </Item>
          ))}
        </ItemList>
      )}
      <NewNote
        name={newName}
        disabled={busy || files.loading || files.error !== null || !files.value}
        onChange={setNewName}
        onOpen={name => {
          const exact = files.value?.find(file => file.name === newName.trim());
          open(exact?.name ?? name);
        }}
      />
      {note && (
        <MemoryFileEditor
          ref={editor}
          note={note}
          draft={draft}
          busy={busy}
          onChange={text =>
            drafts.set(note.name, { base: draft?.base ?? note.baseline ?? '', text })
          }
          onCancel={() => {
            drafts.set(note.name, null);
            setNote(null);
            if (opener.current instanceof HTMLElement) opener.current.focus();
          }}
          onSave={text =>
            void run(async () => {
              if (!(await saveSerially(drafts, note.name, text, write(note.name)))) return;
              toasts.toastKey('memory.saved');
              setNote({ name: note.name, baseline: text });
              await files.refresh();
            })
          }
        />
      )}
      {deletion.dialog}
    </SettingsGroup>
  );
}
