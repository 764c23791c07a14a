/** The address row of every browser beside a task. What an address means is for its host to say. */
import type { ReactNode, Ref } from 'react';
import { useT } from '../../app/use-t.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import './address-bar.css';

interface AddressBarProps {
  readonly address: string;
  readonly onAddressChange: (text: string) => void;
  readonly onAddressLeft?: () => void;
  readonly onSubmit: () => void;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
  readonly onBack: () => void;
  readonly onForward: () => void;
  readonly onReload: () => void;
  readonly onStop?: () => void;
  readonly loading?: boolean;
  readonly reloadDisabled?: boolean;
  readonly addressDisabled?: boolean;
  readonly addressRef?: Ref<HTMLInputElement>;
  readonly maxLength?: number;
  readonly placeholder?: string;
  /** Further buttons. */
  readonly children?: ReactNode;
}

export function AddressBar(props: AddressBarProps) {
  const { loading = false, reloadDisabled = false, onReload, onStop, children } = props;
  const t = useT();
  const stop = loading && onStop;
  return (
    <form
      className="browser-row address-bar"
      onSubmit={event => {
        event.preventDefault();
        props.onSubmit();
      }}
    >
      <IconButton
        icon="arrowLeft"
        size="sm"
        label={t('browser.back')}
        disabled={!props.canGoBack}
        onClick={props.onBack}
      />
      <IconButton
        icon="arrowRight"
        size="sm"
        label={t('browser.forward')}
        disabled={!props.canGoForward}
        onClick={props.onForward}
      />
      <IconButton
        icon={stop ? 'x' : 'refresh'}
        size="sm"
        label={t(stop ? 'browser.stop' : 'browser.reload')}
        disabled={reloadDisabled}
        onClick={stop || onReload}
      />
      <input
        ref={props.addressRef}
        className="input"
        value={props.address}
        maxLength={props.maxLength}
        placeholder={props.placeholder ?? t('browser.address')}
        aria-label={t('browser.address')}
        disabled={props.addressDisabled}
        spellCheck={false}
        autoComplete="off"
        onChange={event => props.onAddressChange(event.target.value)}
        onFocus={event => event.target.select()}
        onBlur={props.onAddressLeft}
      />
      {children}
    </form>
  );
}
