import { forgetLanguageConsent } from '../../../src/application/language-tools/language-servers.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { formatBytes } from '../../../src/application/texts/formats.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import { KNOWN_LANGUAGE_SERVERS } from '../../../src/domain/language-tools/known-language-servers.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { type Resource, useResource } from '../../app/use-resource.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { Button } from '../../kit/button.tsx';
import { useLanguageServerSettings } from '../../language-tools/use-language-server-settings.ts';

/** How much room the language servers of this computer take, and which may come or not. */
export function DownloadedServers() {
  const t = useT();
  const { ports, toasts } = useApp();
  const size = useResource(() => ports.agent.languageServerCache(), []);
  const clearing = useAction({ exclusive: true });
  const clear = () =>
    void clearing.run(
      () => ports.agent.clearLanguageServerCache(),
      () => {
        toasts.toastKey('settings.code.cleared');
        size.reload();
      },
    );
  const retry = clearing.error === null ? size.reload : clear;
  const problem = clearing.error ?? (size.error === null ? null : errorMessageText(t, size.error));
  return (
    <div className="downloaded-servers">
      <div className="setting-text">
        <span className="setting-label">{t('settings.code.cache')}</span>
        <span className="setting-hint">{sizeText(t, size)}</span>
        <AnsweredDownloads />
      </div>
      <Button
        busy={clearing.busy}
        disabled={!size.value || size.loading || problem !== null}
        onClick={clear}
      >
        {t('settings.code.clear')}
      </Button>
      {problem !== null && <RetryCallout retry={retry}>{problem}</RetryCallout>}
    </div>
  );
}

/** What the user has said to the downloads that they were asked about. */
function AnsweredDownloads() {
  const t = useT();
  const [consent, setConsent] = useLanguageServerSettings();
  const { allowed, declined } = consent;
  return (
    <>
      {allowed.length > 0 && (
        <span className="setting-hint">
          {t('settings.code.allowed', { list: programsOf(allowed) })}
        </span>
      )}
      {declined.length > 0 && (
        <span className="setting-hint">
          {t('settings.code.declined', { list: programsOf(declined) })}{' '}
          <Button
            variant="text"
            size="sm"
            onClick={() => setConsent(forgetLanguageConsent(consent, declined))}
          >
            {t('languageTools.forget')}
          </Button>
        </span>
      )}
    </>
  );
}

function sizeText(t: Translator, { value, loading }: Resource<number>): string {
  if (loading) return t('common.loading');
  if (value === null) return '—';
  if (value === 0) return t('settings.code.cacheEmpty');
  return t('settings.code.cacheSize', { size: formatBytes(value, t.language) });
}

function programsOf(ids: readonly string[]): string {
  return ids
    .map(id => KNOWN_LANGUAGE_SERVERS.find(server => server.id === id)?.program ?? id)
    .join(', ');
}
