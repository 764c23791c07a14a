import { useState } from 'react';
import type { RemoteBrowserLink } from '../../../../src/application/browser/remote-browser-link.ts';
import { REMOTE_BROWSER_TEXT_MAX } from '../../../../src/domain/browser/remote-browser.ts';
import type { RemoteBrowserView } from '../../../../src/domain/browser/remote-browser-schema.ts';
import { useT } from '../../../app/use-t.ts';
import { Button } from '../../../kit/button.tsx';
import { Callout } from '../../../kit/callout.tsx';
import { TextField } from '../../../kit/text-field.tsx';

interface RemoteBrowserDialogProps {
  readonly link: RemoteBrowserLink;
  readonly dialog: NonNullable<RemoteBrowserView['dialog']>;
}

/** What the page asks, and waits for. */
export function RemoteBrowserDialog({ link, dialog }: RemoteBrowserDialogProps) {
  const t = useT();
  const [text, setText] = useState('');
  const { busy } = link.get();
  const isPrompt = dialog.type === 'prompt';
  const accept = async () => {
    const answer = { kind: 'handleDialog', accept: true, ...(isPrompt && { text }) } as const;
    if (await link.act(answer)) setText('');
  };
  return (
    <Callout
      tone="warn"
      title={t('remote.browser.dialog')}
      actions={
        <>
          <Button size="sm" variant="primary" disabled={busy} onClick={() => void accept()}>
            {t('remote.browser.acceptDialog')}
          </Button>
          <Button
            size="sm"
            disabled={busy}
            onClick={() => void link.act({ kind: 'handleDialog', accept: false })}
          >
            {t('remote.browser.dismissDialog')}
          </Button>
        </>
      }
    >
      {dialog.message}
      {isPrompt && (
        <TextField
          aria-label={t('remote.browser.dialogText')}
          maxLength={REMOTE_BROWSER_TEXT_MAX}
          value={text}
          onChange={event => setText(event.target.value)}
        />
      )}
    </Callout>
  );
}
