import { useState } from 'react';
import type { RemoteBrowserLink } from '../../../../src/application/browser/remote-browser-link.ts';
import { shortcutLabel } from '../../../../src/application/texts/shortcut-labels.ts';
import { REMOTE_BROWSER_TEXT_MAX } from '../../../../src/domain/browser/remote-browser.ts';
import { useCapabilities } from '../../../app/app-context.tsx';
import { useT } from '../../../app/use-t.ts';
import { Button } from '../../../kit/button.tsx';

interface RemoteBrowserInputProps {
  readonly link: RemoteBrowserLink;
  /** The page can be driven. */
  readonly ready: boolean;
}

/** Types where the cursor of the page is. */
export function RemoteBrowserInput({ link, ready }: RemoteBrowserInputProps) {
  const t = useT();
  const { clientPlatform } = useCapabilities();
  const [text, setText] = useState('');
  const type = async () => {
    if (text !== '' && (await link.act({ kind: 'type', text }))) setText('');
  };
  return (
    <form
      className="remote-browser-input"
      onSubmit={event => {
        event.preventDefault();
        void type();
      }}
    >
      <input
        className="input"
        aria-label={t('remote.browser.text')}
        placeholder={t('remote.browser.textHint')}
        maxLength={REMOTE_BROWSER_TEXT_MAX}
        autoComplete="off"
        spellCheck={false}
        disabled={!ready}
        value={text}
        onChange={event => setText(event.target.value)}
      />
      <Button type="submit" size="sm" disabled={!ready}>
        {t('remote.browser.type')}
      </Button>
      {(['Enter', 'Tab'] as const).map(key => {
        const label = shortcutLabel(key, clientPlatform);
        return (
          <Button
            key={key}
            size="sm"
            title={t('remote.browser.sendKey', { key: label })}
            disabled={!ready}
            onClick={() => void link.act({ kind: 'key', key })}
          >
            {label}
          </Button>
        );
      })}
    </form>
  );
}
