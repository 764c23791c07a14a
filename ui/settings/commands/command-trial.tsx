import { useState } from 'react';
import { expandCommand } from '../../../src/application/composer/expand-command.ts';
import type { TaskCommand } from '../../../src/shared/agent-options-schema.ts';
import { useT } from '../../app/use-t.ts';
import { TextField } from '../../kit/text-field.tsx';

interface CommandTrialProps {
  readonly name: string;
  readonly command: TaskCommand;
}

/** Shows what would be sent: the composer makes it in the same way. */
export function CommandTrial({ name, command }: CommandTrialProps) {
  const t = useT();
  const [typed, setTyped] = useState('');
  const sent = expanded(command, typed);
  return (
    <section className="command-trial" aria-label={t('commands.try')}>
      <h3>{t('commands.try')}</h3>
      <div className="command-trial-line">
        <code>/{name}</code>
        <TextField
          aria-label={t('commands.try')}
          placeholder={t('commands.tryPlaceholder', { name })}
          value={typed}
          onChange={event => setTyped(event.target.value)}
        />
      </div>
      <span className="field-label">{t('commands.trySent')}</span>
      <p role="status" className="command-trial-sent">
        {sent ?? t('commands.tryEmpty')}
      </p>
    </section>
  );
}

function expanded(command: TaskCommand, typed: string): string | null {
  const template = command.template.trim();
  if (template === '') return null;
  try {
    return (
      expandCommand(`/x ${typed}`.trimEnd(), [{ ...command, template, name: 'x' }])?.text ?? null
    );
  } catch {
    return null;
  }
}
