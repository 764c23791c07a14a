import { useState } from 'react';
import { chatById } from '../../src/application/chats/stored-chats.ts';
import {
  allowLanguageServers,
  declineLanguageServers,
} from '../../src/application/language-tools/language-servers.ts';
import { runsLocally } from '../../src/application/tasks/task-places.ts';
import type { Translator } from '../../src/application/texts/translator.ts';
import { isBusy } from '../../src/domain/chats/chat-rules.ts';
import {
  type LanguageView,
  languageDownloadPolicy,
} from '../../src/domain/language-tools/language-tools.ts';
import { useCapabilities, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import { useLanguageServerSettings } from './use-language-server-settings.ts';
import { useLanguageToolStatus } from './use-language-tool-status.ts';
import './language-server-install-banner.css';

/** The chats whose user said "Not now": they are asked again in another window, or tomorrow. */
const postponed = new Set<string>();

/** Asks whether what checks the code of a chat may be downloaded. Mount it anew for each chat. */
export function LanguageServerInstallBanner({ chatId }: { readonly chatId: string }) {
  const t = useT();
  const { controlled } = useCapabilities();
  const [later, setLater] = useState(() => postponed.has(chatId));
  const [consent, setConsent] = useLanguageServerSettings();
  const isAsked = useStore(state => {
    const settings = chatById(state, chatId)?.settings;
    return (
      settings !== undefined &&
      runsLocally(settings.executionTarget) &&
      languageDownloadPolicy(settings) === 'ask'
    );
  });
  const isWorking = useStore(state => {
    const chat = chatById(state, chatId);
    return chat !== undefined && isBusy(chat.status);
  });
  const applies = isAsked && !later && !controlled;
  const { languages } = useLanguageToolStatus(chatId, { enabled: applies, moment: isWorking });
  const wanted = languages?.filter(({ state }) => state === 'ask') ?? [];
  if (!applies || wanted.length === 0) return null;

  const ids = wanted.map(({ id }) => id);
  const postpone = () => {
    postponed.add(chatId);
    setLater(true);
  };
  const { title, body } = questionText(t, wanted);
  return (
    <div className="language-install">
      <Callout
        title={title}
        actions={
          <>
            <Button
              size="sm"
              variant="primary"
              onClick={() => setConsent(allowLanguageServers(consent, ids))}
            >
              {t('languageTools.ask.yes')}
            </Button>
            <Button size="sm" onClick={postpone}>
              {t('languageTools.ask.later')}
            </Button>
            <Button
              size="sm"
              variant="ghost"
              onClick={() => setConsent(declineLanguageServers(consent, ids))}
            >
              {t('languageTools.ask.never')}
            </Button>
          </>
        }
      >
        {body}
      </Callout>
    </div>
  );
}

function questionText(t: Translator, wanted: readonly LanguageView[]) {
  const [first, ...others] = wanted;
  if (first && others.length === 0) {
    const { program, language, source } = first;
    return {
      title: t('languageTools.ask.title', { program, language }),
      body: t('languageTools.ask.body', { source: t(`languageTools.source.${source}`) }),
    };
  }
  const programs = wanted.map(({ program }) => program).join(', ');
  return {
    title: t('languageTools.ask.titleMany', { programs }),
    body: t('languageTools.ask.bodyMany'),
  };
}
