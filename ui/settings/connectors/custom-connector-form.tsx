import { type FormEvent, useState } from 'react';
import { connectorUrl } from '../../../src/domain/connectors/connector-url.ts';
import { REMOTE_CONNECTOR_NAME_MAX } from '../../../src/domain/servers/server-connector-input.ts';
import {
  CONNECTOR_URL_MAX,
  LOCAL_CONNECTOR_NAME_MAX,
} from '../../../src/domain/settings/settings-document.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { ConfirmCheckbox } from '../../kit/confirm-checkbox.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { FIELD_EXAMPLES } from '../parts/field-examples.ts';
import { ConnectorError } from './connector-error.tsx';

export interface NewConnector {
  readonly url: string;
  readonly name: string;
  /** For a server's own use. */
  readonly token?: string | undefined;
}

interface CustomConnectorFormProps {
  readonly isServer: boolean;
  /** The place takes one more. */
  readonly ready: boolean;
  readonly pending: boolean;
  readonly error: string | undefined;
  readonly onAdd: (connector: NewConnector) => void;
  readonly onCancel: () => void;
}

/** Takes the address of a server that the catalogue doesn't know. */
export function CustomConnectorForm(props: CustomConnectorFormProps) {
  const { isServer, ready, pending, error, onAdd, onCancel } = props;
  const t = useT();
  const [address, setAddress] = useState('');
  const [typedName, setTypedName] = useState('');
  const url = connectorUrl(address.trim(), isServer);
  const nameMax = isServer ? REMOTE_CONNECTOR_NAME_MAX : LOCAL_CONNECTOR_NAME_MAX;
  const name = typedName.trim() || url?.hostname || '';
  const canAdd = url !== null && name.length <= nameMax && ready && !pending;
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    const form = event.currentTarget;
    if (!canAdd || !form.reportValidity()) return;
    // It stays in the field and is never state of the page: nothing else can show or keep it.
    const token = String(new FormData(form).get('serverToken') ?? '').trim();
    onAdd({ url: url.href, name, token: token || undefined });
  };
  return (
    <form
      className="connector-form is-card"
      aria-label={t('settings.connectors.new')}
      noValidate
      onSubmit={submit}
    >
      <div>
        <h4>{t('settings.connectors.add')}</h4>
        <p>{t('settings.connectors.customHint')}</p>
      </div>
      <TextField
        type="url"
        label={t('settings.connectors.url')}
        placeholder={FIELD_EXAMPLES.connectorUrl}
        required
        maxLength={CONNECTOR_URL_MAX}
        spellCheck={false}
        value={address}
        autoFocus
        onChange={event => setAddress(event.target.value)}
      />
      <TextField
        label={t('settings.connectors.name')}
        maxLength={nameMax}
        value={typedName}
        onChange={event => setTypedName(event.target.value)}
      />
      {isServer && (
        <>
          <TextField
            name="serverToken"
            type="password"
            label={t('remote.features.connectorToken')}
            maxLength={4096}
            autoComplete="new-password"
          />
          <ConfirmCheckbox name="consent" required>
            {t('remote.capabilities.connectorConsent')}
          </ConfirmCheckbox>
        </>
      )}
      {error && <ConnectorError>{error}</ConnectorError>}
      <div className="connector-form-actions">
        <Button type="submit" variant="primary" icon="plus" busy={pending} disabled={!canAdd}>
          {t('common.add')}
        </Button>
        <Button disabled={pending} onClick={onCancel}>
          {t('common.cancel')}
        </Button>
      </div>
    </form>
  );
}
