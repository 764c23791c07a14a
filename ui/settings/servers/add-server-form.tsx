import { type FormEvent, useEffect, useRef, useState } from 'react';
import type {
  ConnectionKind,
  RemoteConnectionInput,
} from '../../../src/domain/servers/remote-connections.ts';
import {
  parseServerAddress,
  REMOTE_SERVER_ADDRESS_MAX,
} from '../../../src/domain/servers/server-address.ts';
import { useApp } from '../../app/app-context.tsx';
import type { Action } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Disclosure } from '../../kit/disclosure.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Select } from '../../kit/select.tsx';
import { TextArea } from '../../kit/text-area.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { FIELD_EXAMPLES } from '../parts/field-examples.ts';
import { Labelled } from '../parts/labelled.tsx';

const NAME_MAX = 100;

interface AddServerFormProps {
  readonly busy: boolean;
  readonly act: Action['run'];
  readonly onError: (text: string | null) => void;
  readonly onDone: () => void;
}

/** Connects a server that runs already. */
export function AddServerForm({ busy, act, onError, onDone }: AddServerFormProps) {
  const t = useT();
  const { servers } = useApp();
  const address = useRef<HTMLInputElement>(null);
  const [isComplete, setComplete] = useState(false);
  const [isInvalid, setInvalid] = useState(false);
  const [kind, setKind] = useState<ConnectionKind>('opencode');

  // A field that can't be used for a while loses the keyboard.
  const lastField = useRef<Element>(null);
  useEffect(() => {
    if (!busy && lastField.current instanceof HTMLElement) lastField.current.focus();
  }, [busy]);

  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    if (busy) return;
    const input = serverInput(new FormData(event.currentTarget), kind);
    if (!input) {
      setInvalid(true);
      address.current?.focus();
      return;
    }
    onError(null);
    lastField.current = document.activeElement;
    void act(() => servers.add(input), onDone);
  };

  return (
    <form
      className="server-form"
      aria-label={t('remote.unified.manualTitle')}
      noValidate
      onInput={event => setComplete(event.currentTarget.checkValidity())}
      onSubmit={submit}
    >
      <div>
        <h4>{t('remote.unified.manualTitle')}</h4>
        <p className="server-hint">{t('remote.unified.manualHint')}</p>
      </div>
      <fieldset disabled={busy}>
        <TextField
          ref={address}
          name="address"
          label={t('remote.address')}
          placeholder={FIELD_EXAMPLES.serverAddress}
          error={isInvalid ? t('remote.addressInvalid') : undefined}
          required
          autoFocus
          inputMode="url"
          autoComplete="url"
          spellCheck={false}
          maxLength={REMOTE_SERVER_ADDRESS_MAX}
          onChange={() => setInvalid(false)}
        />
        <TextField
          name="password"
          type="password"
          label={t('remote.password')}
          required
          autoComplete="off"
          maxLength={4096}
        />
        <TextField
          name="name"
          label={t('remote.name')}
          placeholder={t('remote.namePlaceholder')}
          maxLength={NAME_MAX}
        />
        <Disclosure title={t('remote.advanced')}>
          <Labelled label={t('remote.kind')}>
            <Select
              label={t('remote.kind')}
              value={kind}
              disabled={busy}
              options={[
                { value: 'opencode', label: t('remote.kind.opencode') },
                { value: 'supervisor', label: t('remote.kind.supervisor') },
              ]}
              onChange={setKind}
            />
            <p className="field-hint">
              {t(kind === 'opencode' ? 'remote.kind.standardHint' : 'remote.kind.managedHint')}
            </p>
          </Labelled>
          <TextField
            name="username"
            label={t('remote.username')}
            placeholder={t('remote.defaultUsername')}
            autoCapitalize="none"
            autoComplete="off"
            spellCheck={false}
            maxLength={128}
          />
          <TextArea
            name="caPem"
            label={t('remote.privateCa')}
            hint={t('remote.privateCaHint')}
            placeholder={FIELD_EXAMPLES.certificateHeader}
            rows={4}
            spellCheck={false}
            maxLength={32_768}
          />
        </Disclosure>
      </fieldset>
      <p className="server-trust">
        <Icon name="shield" />
        {t('remote.trust')}
      </p>
      <div className="server-buttons">
        <Button type="submit" variant="primary" busy={busy} disabled={!isComplete}>
          {t(busy ? 'remote.status.connecting' : 'remote.connect')}
        </Button>
        <Button disabled={busy} onClick={onDone}>
          {t('common.cancel')}
        </Button>
      </div>
    </form>
  );
}

/** Null when the address is none. */
function serverInput(fields: FormData, kind: ConnectionKind): RemoteConnectionInput | null {
  const typed = (name: string) => String(fields.get(name) ?? '');
  const address = typed('address').trim();
  const server = parseServerAddress(address);
  if (!server) return null;
  const caPem = typed('caPem').trim();
  return {
    name: typed('name').trim() || server.host.slice(0, NAME_MAX),
    address,
    username: typed('username').trim() || 'opencode',
    password: typed('password'),
    kind,
    ...(caPem && { caPem }),
  };
}
