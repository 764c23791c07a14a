import { useLayoutEffect, useRef, useState } from 'react';
import type { ListingEntry } from '../../../src/domain/files/file-listings.ts';
import { entryNameProblem } from '../../../src/domain/files/workspace-names.ts';
import { useOnceGuard } from '../../app/once-guard.ts';
import { useT } from '../../app/use-t.ts';

interface RenameFieldProps {
  readonly entry: ListingEntry;
  /** Null when the old name stays. After a key the focus goes back to the row. */
  readonly onDone: (name: string | null, restoreFocus: boolean) => void;
}

export function RenameField({ entry, onDone }: RenameFieldProps) {
  const t = useT();
  const field = useRef<HTMLInputElement>(null);
  const once = useOnceGuard();
  const [text, setText] = useState(entry.name);
  /** The file may grow while its name is typed, which must not select the name again. */
  const [first] = useState(entry);
  const name = text.trim();
  const problem = name === entry.name ? null : entryNameProblem(name);

  useLayoutEffect(() => {
    const dot = first.kind === 'file' ? first.name.lastIndexOf('.') : -1;
    field.current?.focus();
    field.current?.setSelectionRange(0, dot > 0 ? dot : first.name.length);
  }, [first]);

  return (
    <input
      ref={field}
      className="rename-field"
      value={text}
      spellCheck={false}
      aria-label={t('files.renameLabel', { name: entry.name })}
      aria-invalid={problem !== null}
      title={problem ? t(problem === 'empty' ? 'files.nameEmpty' : 'files.nameInvalid') : undefined}
      onChange={event => setText(event.target.value)}
      onClick={event => event.stopPropagation()}
      onBlur={() => once(() => onDone(problem ? null : name, false))}
      onKeyDown={event => {
        event.stopPropagation();
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Escape') once(() => onDone(null, true));
        if (event.key === 'Enter' && !problem) once(() => onDone(name, true));
      }}
    />
  );
}
