/** Where a push would go. The repository says so, and whoever wrote it may have a place in mind. */
import { APPLICATION_NAME } from '../../../shared/build-settings.ts';
import { digestOf } from '../../../shared/node/digest.ts';
import type { MessageBoxOptions } from '../../../shell/shell.ts';
import { type RepositorySetting, valuesOf } from './repository-settings.ts';

export interface PushTarget {
  readonly remote: string;
  readonly url: string;
}

const TARGETS_MAX = 4000;
/** Such as those that turn the reading direction round. */
const UNSEEN_CHARACTERS = /\p{C}/gu;
/** Many addresses carry a token. Only what surely stands before the host: that has to be seen. */
const SIGN_IN = /^(https?:\/\/)[^/?#\\]*@/i;

const TEXTS = {
  ru: {
    message: 'Запушить на адреса, которые называет репозиторий?',
    buttons: ['Запушить', 'Отмена'],
    explanation:
      'Адреса назначения взяты из конфигурации самого репозитория, которую мог задать любой, кто писал в эту папку, — агент в том числе. Запуск отправит коммиты этой ветки туда.',
  },
  en: {
    message: 'Push to the destinations the repository names?',
    buttons: ['Push', 'Cancel'],
    explanation:
      'The destinations come from the repository’s own config, which anyone who wrote this folder — the agent included — could have set. Pushing sends this branch’s commits there.',
  },
} as const;

/** A remote with several destinations is none that anybody could confirm. */
export function pushTargetsOf(settings: readonly RepositorySetting[]): readonly PushTarget[] {
  return remotesOf(settings).flatMap(remote => {
    const [url, ...more] = destinationsOf(settings, remote);
    return url && more.length === 0 ? [{ remote, url }] : [];
  });
}

export function remotesOf(settings: readonly RepositorySetting[]): readonly string[] {
  const names = settings.flatMap(([name]) => /^remote\.(.+)\.(?:push)?url$/s.exec(name)?.[1] ?? []);
  return [...new Set(names)];
}

/** Git pushes to every one of them. */
export function destinationsOf(
  settings: readonly RepositorySetting[],
  remote: string,
): readonly string[] {
  const own = valuesOf(settings, `remote.${remote}.pushurl`);
  return own.length > 0 ? own : valuesOf(settings, `remote.${remote}.url`);
}

/** By what an allowed address is known again: a token in it isn't kept. */
export function markOf(url: string): string {
  return SIGN_IN.test(url) ? `${withoutSignIn(url)} ${digestOf(url)}` : url;
}

/** The first button allows the push. */
export function pushTargetConsent(
  language: 'ru' | 'en',
  root: string,
  targets: readonly PushTarget[],
): MessageBoxOptions {
  const { message, buttons, explanation } = TEXTS[language];
  const listed = targets
    .map(({ remote, url }) => `${remote} → ${withoutSignIn(url)}`.replace(UNSEEN_CHARACTERS, '�'))
    .join('\n')
    .slice(0, TARGETS_MAX);
  return {
    kind: 'warning',
    title: APPLICATION_NAME,
    message,
    detail: [root, listed, explanation].join('\n\n'),
    buttons,
    defaultButton: 1,
    cancelButton: 1,
  };
}

function withoutSignIn(url: string): string {
  return url.replace(SIGN_IN, '$1***@');
}
