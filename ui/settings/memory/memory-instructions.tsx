/** What the user wants every agent to know. */
import { useRef, useState } from 'react';
import {
  awaitSerialSaves,
  saveSerially,
  saveUnlessOvertaken,
} from '../../../src/application/knowledge/serial-saves.ts';
import { GLOBAL_INSTRUCTIONS_MAX } from '../../../src/domain/memory/memory-files.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { SaveRow } from './save-row.tsx';
import { useDraft } from './use-draft.ts';
import { useSaveOnClose } from './use-save-on-close.ts';

const KEY = 'instructions';

export function MemoryInstructions() {
  const t = useT();
  const { knowledge, toasts } = useApp();
  const drafts = knowledge.instructionDrafts;
  const draft = useDraft(drafts, KEY);
  const [savedText, setSavedText] = useState<string | null>(null);
  /** On its way to the disk. */
  const saving = useRef<string | null>(null);
  const { busy, run } = useAction({
    exclusive: true,
    onError: text => toasts.toast(text, 'error'),
  });
  const loaded = useResource(async () => {
    await awaitSerialSaves(drafts, KEY);
    const text = await knowledge.loadMemoryInstructions();
    if (text !== null && drafts.get(KEY)?.text === text) drafts.set(KEY, null);
    return { text };
  }, [knowledge]);

  const baseline = savedText ?? loaded.value?.text ?? null;
  const text = draft?.text ?? baseline ?? '';
  const isOvertaken = draft !== undefined && baseline !== null && draft.base !== baseline;
  const isDirty = text !== (busy ? saving.current : baseline) && (baseline !== null || !!draft);
  const write = (next: string) => {
    const base = draft?.base ?? baseline;
    if (base !== null) drafts.set(KEY, { base, text: next });
  };
  const save = (next: string) => knowledge.saveMemoryInstructions(next);

  useSaveOnClose(
    () => {
      const isUnsaved = text !== baseline || (saving.current !== null && text !== saving.current);
      return baseline !== null && !isOvertaken && isUnsaved ? text : null;
    },
    last =>
      saveUnlessOvertaken(drafts, KEY, last, {
        read: () => knowledge.loadMemoryInstructions(),
        write: save,
      }),
  );

  return (
    <SettingsGroup title={t('memory.instructions')} hint={t('memory.instructionsHint')}>
      {baseline === null && loaded.loading && <LoadingBox />}
      {baseline === null && loaded.value && (
        <RetryCallout icon="refresh" retry={loaded.reload}>
          {t('memory.readFailed')}
        </RetryCallout>
      )}
      <textarea
        className="input text-area memory-text"
        aria-label={t('memory.instructions')}
        placeholder={t('memory.instructionsPlaceholder')}
        maxLength={GLOBAL_INSTRUCTIONS_MAX}
        disabled={baseline === null && !draft}
        value={text}
        onChange={event => write(event.target.value)}
      />
      {isOvertaken && <p role="status">{t('memory.draftChanged')}</p>}
      {isDirty && (
        <SaveRow
          saveDisabled={busy}
          onCancel={() => {
            const { current } = saving;
            const isSaving = busy && current !== null && baseline !== null;
            drafts.set(KEY, isSaving ? { base: baseline, text: current } : null);
          }}
          onSave={() =>
            void run(async () => {
              saving.current = text;
              try {
                if (!(await saveSerially(drafts, KEY, text, save))) return;
                setSavedText(text);
                toasts.toastKey('memory.saved');
              } finally {
                saving.current = null;
              }
            })
          }
        />
      )}
    </SettingsGroup>
  );
}
