import type { Ref } from 'react';
import type { FileDraft } from '../../../src/application/workspace/file-draft-store.ts';
import { MEMORY_FILE_MAX } from '../../../src/domain/memory/memory-files.ts';
import { useT } from '../../app/use-t.ts';
import { SaveRow } from './save-row.tsx';

export interface OpenNote {
  readonly name: string;
  /** As it was read or saved last; null when it couldn't be read, and only an edit of it is left. */
  readonly baseline: string | null;
}

interface MemoryFileEditorProps {
  readonly ref: Ref<HTMLTextAreaElement>;
  readonly note: OpenNote;
  readonly draft: FileDraft | undefined;
  readonly busy: boolean;
  readonly onChange: (text: string) => void;
  readonly onSave: (text: string) => void;
  readonly onCancel: () => void;
}

export function MemoryFileEditor(props: MemoryFileEditorProps) {
  const { ref, note, draft, busy, onChange, onSave, onCancel } = props;
  const t = useT();
  const isOvertaken = draft && note.baseline !== null && draft.base !== note.baseline;
  return (
    <div className="memory-editor">
      <label className="field-label" htmlFor="memory-note">
        {note.name}
      </label>
      <textarea
        id="memory-note"
        ref={ref}
        className="input text-area memory-text"
        placeholder={t('memory.instructionsPlaceholder')}
        maxLength={MEMORY_FILE_MAX}
        disabled={busy}
        value={draft?.text ?? note.baseline ?? ''}
        onChange={event => onChange(event.target.value)}
      />
      {isOvertaken && <p role="status">{t('memory.draftChanged')}</p>}
      <SaveRow
        saveDisabled={busy || !draft || draft.text.trim() === ''}
        cancelDisabled={busy}
        onSave={() => draft && onSave(draft.text)}
        onCancel={onCancel}
      />
    </div>
  );
}
