import {
  allowLanguageServers,
  forgetLanguageConsent,
} from '../../src/application/language-tools/language-servers.ts';
import type { LanguageView } from '../../src/domain/language-tools/language-tools.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { Spinner } from '../kit/spinner.tsx';
import { LanguageStatePill } from './language-state-pill.tsx';
import { useLanguageServerSettings } from './use-language-server-settings.ts';
import { useLanguageToolStatus } from './use-language-tool-status.ts';

interface FoundLanguagesProps {
  readonly chatId: string;
  /** The chat's network lets nothing be downloaded. */
  readonly lacksNetwork: boolean;
}

/** The languages of the chat's files, and what checks them. */
export function FoundLanguages({ chatId, lacksNetwork }: FoundLanguagesProps) {
  const t = useT();
  const { languages, loading, failed, refresh } = useLanguageToolStatus(chatId);
  return (
    <section aria-label={t('languageTools.found')}>
      <div className="language-tools-head">
        <h3>{t('languageTools.found')}</h3>
        <IconButton
          icon="refresh"
          size="sm"
          label={t('languageTools.refresh')}
          disabled={loading}
          onClick={refresh}
        />
      </div>
      {failed && <Callout tone="warn">{t('languageTools.statusFailed')}</Callout>}
      {!languages && loading && <Spinner label={t('common.loading')} />}
      {languages?.length === 0 && (
        <p className="language-tools-none">{t('languageTools.foundNone')}</p>
      )}
      {languages && languages.length > 0 && (
        <ul className="language-tools-list">
          {languages.map(view => (
            <FoundLanguage key={view.id} view={view} />
          ))}
        </ul>
      )}
      {lacksNetwork && languages?.some(({ state }) => state === 'needs-network') && (
        <Callout tone="warn">{t('languageTools.needsNetwork')}</Callout>
      )}
    </section>
  );
}

function FoundLanguage({ view }: { readonly view: LanguageView }) {
  const t = useT();
  const [consent, setConsent] = useLanguageServerSettings();
  const { id, language, program, source, state } = view;
  return (
    <li>
      <span aria-hidden="true" className="language-tools-mark">
        {language.slice(0, 2).toUpperCase()}
      </span>
      <div className="language-tools-text">
        <strong>{language}</strong>
        <span className="setting-hint">
          {program} · {t(`languageTools.source.${source}`)}
        </span>
      </div>
      <LanguageStatePill view={view} />
      {state === 'ask' && (
        <Button size="sm" onClick={() => setConsent(allowLanguageServers(consent, [id]))}>
          {t('languageTools.allow')}
        </Button>
      )}
      {state === 'declined' && (
        <Button size="sm" onClick={() => setConsent(forgetLanguageConsent(consent, [id]))}>
          {t('languageTools.forget')}
        </Button>
      )}
    </li>
  );
}
