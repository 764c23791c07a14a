/** Why a turn has failed: a code, perhaps with details, that windows word for the user. */
import {
  freeQuotaErrorText,
  freeQuotaExhaustedIn,
  isUpstreamFailure,
  routerMessage,
} from '../../../../domain/account/router-errors.ts';
import { isRecord, ownValue } from '../../../../shared/unknown-values.ts';
import { redactSecrets } from '../../log/secrets.ts';
import type { EngineMessage } from '../engine-records.ts';

/** Failures whose name says it all. */
const ERROR_CODES: Readonly<Record<string, string>> = {
  MessageOutputLengthError: 'agent-output-token-limit',
  ContextOverflowError: 'agent-context-overflow',
  ContentFilterError: 'agent-content-filter',
  StructuredOutputError: 'agent-answer-format',
};

/** As our relay tells that the router can't be reached, now and in earlier versions. */
const ROUTER_UNREACHABLE = /router-connection-unavailable|Нет связи с роутером/;

/** Null when the message didn't fail, or was only stopped. */
export function errorText(message: EngineMessage): string | null {
  return message.role === 'assistant' ? failureText(message.error) : null;
}

export function failureText(error: unknown): string | null {
  if (!isRecord(error) || wasAborted(error)) return null;
  const name = String(error.name);
  const data = isRecord(error.data) ? error.data : {};
  const texts = [data.message, data.responseBody].filter(text => typeof text === 'string');
  const reason = typeof data.message === 'string' ? redactSecrets(routerMessage(data.message)) : '';
  const detail = reason && `: ${reason}`;
  const status = statusSuffix(data.statusCode);
  const isRouterError = name === 'APIError';

  const quotas = isRouterError ? texts.flatMap(text => freeQuotaExhaustedIn(text) ?? []) : [];
  // The message may tell of the quota too, but only the body has the date.
  const resetsAt = quotas.find(quota => quota.resetsAt !== null)?.resetsAt ?? null;
  if (quotas.length > 0) return freeQuotaErrorText(resetsAt);
  if (name === 'ProviderAuthError') return `agent-provider-auth${detail}`;
  const code = ownValue(ERROR_CODES, name);
  if (code !== undefined) return code;
  if (isRouterError && ROUTER_UNREACHABLE.test(reason)) return 'router-connection-unavailable';
  if (texts.some(isUpstreamFailure)) return `agent-upstream-unavailable${status}`;
  if (isRouterError) return `agent-router-error${status}${detail}`;
  return reason || `agent-runtime-error: ${redactSecrets(name)}`;
}

/** Whether it is the engine's word for a turn that was stopped. */
export function wasAborted(error: unknown): boolean {
  return isRecord(error) && error.name === 'MessageAbortedError';
}

/** Whether it is the engine's word for a request that didn't fit into the model's context. */
export function wasTooLong(error: unknown): boolean {
  return isRecord(error) && error.name === 'ContextOverflowError';
}

function statusSuffix(code: unknown): string {
  const isStatus = Number.isInteger(code) && Number(code) >= 100 && Number(code) <= 599;
  return isStatus ? ` (${code})` : '';
}
