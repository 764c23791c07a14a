import { memoryFileName } from '../../../src/domain/memory/memory-files.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { TextField } from '../../kit/text-field.tsx';

interface NewNoteProps {
  readonly name: string;
  readonly disabled: boolean;
  readonly onChange: (name: string) => void;
  /** Gets the name under which the note is kept. */
  readonly onOpen: (name: string) => void;
}

export function NewNote({ name, disabled, onChange, onOpen }: NewNoteProps) {
  const t = useT();
  const kept = memoryFileName(name);
  return (
    <form
      className="memory-new"
      onSubmit={event => {
        event.preventDefault();
        if (kept !== undefined && !disabled) onOpen(kept);
      }}
    >
      <TextField
        aria-label={t('memory.fileName')}
        placeholder={t('memory.fileNamePlaceholder')}
        spellCheck={false}
        value={name}
        onChange={event => onChange(event.target.value)}
      />
      <Button type="submit" icon="plus" disabled={disabled || kept === undefined}>
        {t('memory.newFile')}
      </Button>
    </form>
  );
}
