import { ConfirmCheckbox } from '../../../kit/confirm-checkbox.tsx';

interface ChoosableFile {
  readonly path: string;
  readonly note?: string;
  readonly disabled?: boolean;
}

interface FileChoiceProps {
  readonly files: readonly ChoosableFile[];
  readonly picked: ReadonlySet<string>;
  readonly disabled: boolean;
  readonly onPicked: (picked: ReadonlySet<string>) => void;
}

export function FileChoice({ files, picked, disabled, onPicked }: FileChoiceProps) {
  const pick = (path: string, isPicked: boolean) => {
    const next = new Set(picked);
    if (isPicked) next.add(path);
    else next.delete(path);
    onPicked(next);
  };
  return (
    <ul className="server-files">
      {files.map(({ path, note, disabled: isFixed = false }) => (
        <li key={path}>
          <ConfirmCheckbox
            checked={picked.has(path)}
            disabled={disabled || isFixed}
            onChange={isPicked => pick(path, isPicked)}
          >
            {path}
            {note && <span className="server-hint"> · {note}</span>}
          </ConfirmCheckbox>
        </li>
      ))}
    </ul>
  );
}
