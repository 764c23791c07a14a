/** Tells of an action that the host wants confirmed in a window of its own. */
import { useSyncExternalStore } from 'react';
import {
  type ConsentDeps,
  type WebConsent,
  webConsent,
} from '../../infrastructure/web/web-consent.ts';
import type { TextKey } from '../../src/application/texts/translator.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Dialog } from '../kit/overlays/dialog.tsx';

export function WebConsentDialog({ deps }: { readonly deps: ConsentDeps }) {
  const t = useT();
  const request = useSyncExternalStore(webConsent.subscribe, webConsent.get);
  if (!request) return null;
  const decline = () => webConsent.decline(deps);
  return (
    <Dialog
      open
      size="sm"
      title={t('webConsent.title')}
      description={request.message}
      onClose={decline}
      footer={
        <>
          <Button onClick={decline}>{t('webConsent.decline')}</Button>
          {!request.unavailable && (
            <Button
              variant="primary"
              disabled={request.url === null}
              onClick={() => webConsent.reopen(deps)}
            >
              {t(request.opened ? 'webConsent.reopen' : 'webConsent.open')}
            </Button>
          )}
        </>
      }
    >
      <p role="status">{t(hintOf(request))}</p>
    </Dialog>
  );
}

function hintOf({ unavailable, opened, url }: WebConsent): TextKey {
  if (unavailable) return 'webConsent.unavailable';
  if (opened) return 'webConsent.waiting';
  return url === null ? 'webConsent.preparing' : 'webConsent.blocked';
}
