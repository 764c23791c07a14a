import type { ReactNode } from 'react';
import {
  PROGRAM_KINDS,
  type ProgramForm,
} from '../../src/application/language-tools/own-programs.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Select } from '../kit/select.tsx';
import { TextField } from '../kit/text-field.tsx';
import { FIELD_EXAMPLES } from '../settings/parts/field-examples.ts';

interface NewProgramProps {
  readonly form: ProgramForm;
  readonly onChange: (form: ProgramForm) => void;
  readonly nameTaken: boolean;
  /** What keeps the program from being added. */
  readonly problem: ReactNode;
  /** Null while there is nothing to add. */
  readonly onAdd: (() => void) | null;
}

export function NewProgram({ form, onChange, nameTaken, problem, onAdd }: NewProgramProps) {
  const t = useT();
  const isServer = form.kind === 'servers';
  const field = (name: 'name' | 'files' | 'command') => ({
    value: form[name],
    spellCheck: false,
    autoComplete: 'off',
    onChange: (event: { readonly target: HTMLInputElement }) =>
      onChange({ ...form, [name]: event.target.value }),
  });
  return (
    <form
      className="new-program"
      onSubmit={event => {
        event.preventDefault();
        onAdd?.();
      }}
    >
      <div className="new-program-kind">
        <Select
          label={t('languageTools.kind')}
          visibleLabel
          options={PROGRAM_KINDS.map(kind => ({
            value: kind,
            label: t(`languageTools.kind.${kind}`),
          }))}
          value={form.kind}
          onChange={kind => onChange({ ...form, kind })}
        />
      </div>
      <TextField
        {...field('name')}
        label={t('languageTools.id')}
        placeholder={isServer ? FIELD_EXAMPLES.languageServerId : FIELD_EXAMPLES.formatterId}
        error={nameTaken ? t('languageTools.nameTaken') : undefined}
      />
      <TextField
        {...field('files')}
        label={t('languageTools.extensions')}
        placeholder={FIELD_EXAMPLES.fileExtensions}
        hint={t('languageTools.extensionsHint')}
      />
      <TextField
        {...field('command')}
        className="new-program-command"
        label={t('languageTools.command')}
        placeholder={
          isServer ? FIELD_EXAMPLES.languageServerCommand : FIELD_EXAMPLES.formatterCommand
        }
        hint={t(isServer ? 'languageTools.commandHint' : 'languageTools.commandHintFormatter')}
      />
      {problem && (
        <p role="alert" className="field-error new-program-command">
          {problem}
        </p>
      )}
      <Button type="submit" icon="plus" disabled={!onAdd}>
        {t('languageTools.add')}
      </Button>
    </form>
  );
}
