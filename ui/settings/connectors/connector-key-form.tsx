import { type FormEvent, useRef } from 'react';
import type { ConnectorCatalogEntry } from '../../../src/domain/connectors/connector-catalog.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { ConfirmCheckbox } from '../../kit/confirm-checkbox.tsx';
import { useOwnEscape } from '../../kit/overlays/use-own-escape.ts';
import { TextField } from '../../kit/text-field.tsx';

interface ConnectorKeyFormProps {
  readonly entry: ConnectorCatalogEntry;
  /** It gets a sign-in of its own, to which the user has to agree. */
  readonly isServer: boolean;
  readonly disabled: boolean;
  /** Without a key when the field was left empty. */
  readonly onSubmit: (apiKey: string | undefined) => void;
  readonly onClose: () => void;
}

/** The key stays in the field and is never state of the page: nothing else can show or keep it. */
export function ConnectorKeyForm(props: ConnectorKeyFormProps) {
  const { entry, isServer, disabled, onSubmit, onClose } = props;
  const t = useT();
  const form = useRef<HTMLFormElement>(null);
  const isOptional = entry.apiKey?.optional === true;

  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    // Keys are pasted, often with a blank around them, and hold none themselves.
    const apiKey = String(new FormData(event.currentTarget).get('apiKey') ?? '').trim();
    event.currentTarget.reset();
    onSubmit(apiKey === '' ? undefined : apiKey);
  };
  const close = () => {
    form.current?.reset();
    onClose();
  };
  useOwnEscape(form, close);

  return (
    <form ref={form} className="connector-form" onSubmit={submit}>
      {entry.auth === 'api-key' && (
        <TextField
          id={`connector-key-${entry.id}`}
          name="apiKey"
          type="password"
          label={t(isOptional ? 'settings.connectors.optionalKey' : 'settings.connectors.apiKey')}
          hint={t(isServer ? 'remote.features.serverKeyHint' : 'settings.connectors.keyHint')}
          required={!isOptional}
          minLength={8}
          maxLength={4096}
          autoComplete="off"
          autoCapitalize="off"
          spellCheck={false}
          autoFocus
        />
      )}
      {isServer && (
        <ConfirmCheckbox name="consent" required>
          {t('remote.capabilities.connectorConsent')}
        </ConfirmCheckbox>
      )}
      <div className="connector-form-actions">
        <Button type="submit" variant="primary" size="sm" disabled={disabled}>
          {t('common.add')}
        </Button>
        <Button size="sm" onClick={close}>
          {t('common.cancel')}
        </Button>
      </div>
    </form>
  );
}
