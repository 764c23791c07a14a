import { useMemo } from 'react';
import { languageServerConsentState } from '../../src/application/language-tools/language-servers.ts';
import type { LanguageView } from '../../src/domain/language-tools/language-tools.ts';
import { useApp } from '../app/app-context.tsx';
import { useResource } from '../app/use-resource.ts';
import { useLanguageServerSettings } from './use-language-server-settings.ts';

interface LanguageToolStatusOptions {
  readonly enabled?: boolean;
  /** Loads again with another one. */
  readonly moment?: unknown;
}

interface LanguagesOfChat {
  /** With what the user has said since they were loaded; null while nothing is known. */
  readonly languages: readonly LanguageView[] | null;
  readonly loading: boolean;
  readonly failed: boolean;
  refresh(): void;
}

/** The languages of a chat's folders, and what serves them. */
export function useLanguageToolStatus(
  chatId: string | null,
  { enabled = true, moment }: LanguageToolStatusOptions = {},
): LanguagesOfChat {
  const { ports } = useApp();
  const [consent] = useLanguageServerSettings();
  const { value, error, loading, reload } = useResource(
    enabled && chatId !== null ? () => ports.agent.languageToolStatus(chatId) : null,
    [chatId, moment],
    { keep: true, scope: chatId },
  );
  const languages = useMemo(
    () => value?.languages.map(view => languageServerConsentState(view, consent)) ?? null,
    [value, consent],
  );
  const failed = error !== null;
  return { languages: failed ? null : languages, loading, failed, refresh: reload };
}
