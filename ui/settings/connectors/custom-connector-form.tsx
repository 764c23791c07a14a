import { type FormEvent, useState } from 'react';
import { connectorUrl } from '../../../src/domain/connectors/connector-url.ts';
import {
  CONNECTOR_URL_MAX,
  LOCAL_CONNECTOR_NAME_MAX,
} from '../../../src/domain/settings/settings-document.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { FIELD_EXAMPLES } from '../parts/field-examples.ts';
import { ConnectorError } from './connector-error.tsx';

interface CustomConnectorFormProps {
  /** The list has room. */
  readonly ready: boolean;
  readonly pending: boolean;
  readonly error: string | undefined;
  readonly onAdd: (address: string, name: string) => void;
  readonly onCancel: () => void;
}

/** Takes the address of a server that the catalogue doesn't know. */
export function CustomConnectorForm(props: CustomConnectorFormProps) {
  const { ready, pending, error, onAdd, onCancel } = props;
  const t = useT();
  const [address, setAddress] = useState('');
  const [typedName, setTypedName] = useState('');
  const url = connectorUrl(address.trim());
  const name = typedName.trim() || url?.hostname || '';
  const canAdd = url !== null && name.length <= LOCAL_CONNECTOR_NAME_MAX && ready && !pending;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (canAdd) onAdd(url.href, name);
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
        maxLength={LOCAL_CONNECTOR_NAME_MAX}
        value={typedName}
        onChange={event => setTypedName(event.target.value)}
      />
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
