/** Says in the user's language what went wrong, whatever the failure looks like. */

import {
  freeQuotaExhaustedIn,
  instantOf,
  isUpstreamFailure,
  routerMessage,
} from '../../domain/account/router-errors.ts';
import { CHAT_START_MIN_HOST } from '../../domain/computers/remote-control.ts';
import { ownValue } from '../../shared/unknown-values.ts';
import { type CodedError, failureMessage, parseCodedError } from './coded-error.ts';
import { ERROR_TEXT_KEYS } from './error-text-keys.ts';
import { quotaResetDate } from './formats.ts';
import {
  isAgentService,
  legacyRouterErrorText,
  legacyServiceErrorText,
  withDetail,
} from './legacy-error-texts.ts';
import { sandboxErrorText } from './sandbox-error-texts.ts';
import { hasTextKey, type Translator } from './translator.ts';

const DESKTOP_ACCESS_ERROR_KEYS = {
  'desktop-access-self': 'error.desktopAccess.self',
  'desktop-access-password-manager': 'error.desktopAccess.passwordManager',
  'desktop-access-finance': 'error.desktopAccess.finance',
  'desktop-access-browser': 'error.desktopAccess.browser',
  'desktop-access-terminal': 'error.desktopAccess.terminal',
  'desktop-access-ide': 'error.desktopAccess.ide',
  'desktop-access-system': 'error.desktopAccess.denied',
  'desktop-access-other': 'error.desktopAccess.denied',
} as const;

const GIT_CONFIG_ERROR_KEYS = {
  'git-config-refused': 'git.error.filter',
  'push-config-refused': 'git.error.configRefused',
  'pull-config-refused': 'git.error.configRefusedPull',
} as const;

/** As browsers word it. */
const NETWORK_FAILURE =
  /^(?:TypeError: )?(?:Failed to fetch|Network ?Error(?: when attempting to fetch resource\.?)?|Load failed|net::ERR_[A-Z_]+)$/;

const LONG_CODE = /^[a-z][a-z0-9]*(?:-[a-z0-9]+){2,}$/;
const HTTP_STATUS = /^\d{3}$/;

export function errorMessageText(t: Translator, error: unknown): string {
  const message = failureMessage(error);
  const quota = freeQuotaCode(message) ?? freeQuotaExhaustedIn(message);
  if (quota) return freeQuotaText(t, quota.resetsAt);
  const inner = routerMessage(message);
  const coded = parseCodedError(error, inner);
  return (
    textWithFacts(t, coded, inner) ??
    textOfCode(t, coded) ??
    legacyRouterErrorText(t, inner) ??
    legacyServiceErrorText(t, inner) ??
    sandboxErrorText(t, inner) ??
    textOfUnknown(t, coded.code, message, inner)
  );
}

/** The free quota is used up, and perhaps the moment from which there is a new one. */
export function freeQuotaCode(text: string): { readonly resetsAt: string | null } | null {
  const found = /^free-quota-exhausted(?: (\S+))?$/.exec(text.trim());
  return found && { resetsAt: instantOf(found[1]) };
}

function freeQuotaText(t: Translator, resetsAt: string | null): string {
  const date = resetsAt === null ? '' : quotaResetDate(resetsAt, t.language);
  if (date === '') return t('error.freeQuotaNoDate');
  // A short Russian month ends with a full stop of its own.
  return t('error.freeQuota', { date }).replace(/(?<!\.)\.\.(?!\.)/g, '.');
}

/** Texts that name what the failure is about. */
function textWithFacts(t: Translator, coded: CodedError, inner: string): string | null {
  const { code, detail } = coded;
  const desktopKey = ownValue(DESKTOP_ACCESS_ERROR_KEYS, code);
  if (desktopKey && detail !== '') return t(desktopKey, { app: detail.split(/\r?\n/, 1).join('') });
  if (code === 'host-chat-start-upgrade-required') {
    return t('error.hostChatStartUpgrade', { version: CHAT_START_MIN_HOST });
  }
  if (code === 'sandbox-image-no-space') {
    const [, required, available] = /^(\d+) (\d+)$/.exec(detail) ?? [];
    if (required && available) {
      return t('settings.isolation.error.imageSpace', { required, available });
    }
  }
  const gitKey = ownValue(GIT_CONFIG_ERROR_KEYS, code);
  const gitSetting = gitKey && refusedGitSetting(coded, inner);
  return gitSetting ? t(gitKey, { key: gitSetting }) : null;
}

/** A failure that carries its code may have the bare name of the setting as its message. */
function refusedGitSetting({ code, detail, typed }: CodedError, inner: string): string | undefined {
  const named = typed && inner !== code && !/\s/.test(inner) ? inner : '';
  return /^\S+/.exec(detail || named)?.[0];
}

function textOfCode(t: Translator, { code, detail }: CodedError): string | null {
  const peerKey = `peers.error.${code}`;
  const isOfPeer = code.startsWith('remote-control-') && hasTextKey(peerKey);
  const key = ownValue(ERROR_TEXT_KEYS, code) ?? (isOfPeer ? peerKey : undefined);
  if (!key) return null;
  if (detail !== '' && code.startsWith('sandbox-wsl-')) return `${t(key)} (${detail})`;
  return withDetail(t(key), HTTP_STATUS.test(detail) ? '' : detail);
}

function textOfUnknown(t: Translator, code: string, message: string, inner: string): string {
  const [head = '', status = '', ...rest] = inner.split(': ');
  const isCodeWithStatus = LONG_CODE.test(head) && HTTP_STATUS.test(status) && rest.length === 0;
  const reduced = isCodeWithStatus ? head : inner;
  if (isUpstreamFailure(message) || isUpstreamFailure(reduced)) return t('error.upstream');
  if (NETWORK_FAILURE.test(reduced)) return t('error.network');
  if (LONG_CODE.test(code)) {
    const isOpen = /-(?:outcome-unknown|unconfirmed|not-confirmed)$/.test(code);
    return `${t(isOpen ? 'remote.error.outcomeUnknown' : 'remote.error.generic')} (${code})`;
  }
  return t(isAgentService(reduced) ? 'error.agentService' : 'error.unexpected');
}
