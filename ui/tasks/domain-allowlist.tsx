/** A list of allowed domains, with a field to add one. */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { networkDomain } from '../../src/domain/sandbox/network-domain.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { TextField } from '../kit/text-field.tsx';
import './domain-allowlist.css';

interface DomainAllowlistProps {
  readonly domains: readonly string[];
  readonly limit: number;
  /** Given only what is new to the list, in the form in which it is kept. */
  readonly onAdd: (domain: string) => void;
  readonly onRemove: (domain: string) => void;
}

export function DomainAllowlist({ domains, limit, onAdd, onRemove }: DomainAllowlistProps) {
  const t = useT();
  const [text, setText] = useState('');
  const field = useRef<HTMLInputElement>(null);
  const entry = useRef<HTMLDivElement>(null);
  const domain = networkDomain(text);
  const isFull = domains.length >= limit;
  const canAdd = domain !== null && !isFull && !domains.includes(domain);
  const isInvalid = domain === null && text.trim() !== '';

  useEffect(() => {
    // In a low window the complaint appears below the edge of what scrolls.
    if (isInvalid) entry.current?.scrollIntoView({ block: 'nearest' });
  }, [isInvalid]);

  // The buttons go or are disabled by their own press: the field takes the focus from them.
  const add = () => {
    if (!canAdd) return;
    onAdd(domain);
    setText('');
    field.current?.focus();
  };
  const remove = (listed: string) => {
    onRemove(listed);
    field.current?.focus();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    add();
  };

  return (
    <div className="domain-allowlist">
      {domains.length > 0 && (
        <ul className="domain-allowlist-domains" aria-label={t('network.allowlist')}>
          {domains.map(listed => (
            <li key={listed}>
              <code title={listed}>{listed}</code>
              <IconButton
                icon="x"
                size="xs"
                label={t('common.remove')}
                aria-label={`${t('common.remove')}: ${listed}`}
                onClick={() => remove(listed)}
              />
            </li>
          ))}
        </ul>
      )}
      <div ref={entry} className="domain-allowlist-entry">
        <TextField
          ref={field}
          value={text}
          placeholder={t('network.domainPlaceholder')}
          aria-label={t('network.addDomain')}
          spellCheck={false}
          error={isInvalid ? t('network.invalidDomain') : undefined}
          onChange={event => setText(event.target.value)}
          onKeyDown={onKeyDown}
        />
        <Button icon="plus" disabled={!canAdd} onClick={add}>
          {t('common.add')}
        </Button>
      </div>
      {isFull && (
        <p className="field-hint" role="status">
          {t('common.listLimitReached', { count: limit })}
        </p>
      )}
    </div>
  );
}
