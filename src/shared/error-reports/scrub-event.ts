/** Frees an error report of everything personal or secret before it leaves this computer. */
import { isRecord } from '../unknown-values.ts';
import { type ScrubContext, scrubText, scrubUrl } from './scrub-text.ts';
import { REDACTED } from './secret-patterns.ts';
import { isSensitiveFieldName } from './sensitive-fields.ts';

const MAX_DEPTH = 12;
const MAX_ARRAY_ITEMS = 200;

const URL_FIELDS: readonly string[] = ['url', 'from', 'to', 'referer', 'referrer', 'href'];
const KEPT_HEADERS: readonly string[] = ['content-type', 'content-length', 'accept', 'user-agent'];

type Fields = Readonly<Record<string, unknown>>;

/** Answers with a copy that can be sent. */
export function scrubEvent(event: unknown, context: ScrubContext): unknown {
  if (!isRecord(event)) return scrubValue(event, context);
  const { user, server_name, request, sdkProcessingMetadata, ...rest } = event;
  const sent = scrubFields(rest, context, 0, new Set([event]));
  const scrubbedRequest = scrubRequest(request, context);
  return {
    ...sent,
    ...(scrubbedRequest && { request: scrubbedRequest }),
    // The reporting client's own notes, which it doesn't send.
    ...('sdkProcessingMetadata' in event && { sdkProcessingMetadata }),
  };
}

/** Only what tells the kind of request stays. */
function scrubRequest(request: unknown, context: ScrubContext): Fields | undefined {
  if (!isRecord(request)) return undefined;
  const { method, url } = request;
  const headers = keptHeaders(request.headers, context);
  return {
    ...(typeof method === 'string' && { method }),
    ...(typeof url === 'string' && { url: scrubUrl(url, context) }),
    ...(headers.length > 0 && { headers: Object.fromEntries(headers) }),
  };
}

function keptHeaders(headers: unknown, context: ScrubContext): readonly (readonly string[])[] {
  return Object.entries(isRecord(headers) ? headers : {}).flatMap(([name, value]) =>
    KEPT_HEADERS.includes(name.toLowerCase()) && typeof value === 'string'
      ? [[name, scrubText(value, context)]]
      : [],
  );
}

/** `visited` holds what the copy already has, so that a report can't go round in circles. */
export function scrubValue(
  value: unknown,
  context: ScrubContext,
  depth = 0,
  visited: Set<object> = new Set(),
  field = '',
): unknown {
  if (depth > MAX_DEPTH) return REDACTED;
  if (typeof value === 'string') {
    const isUrl = URL_FIELDS.includes(field.toLowerCase());
    return isUrl ? scrubUrl(value, context) : scrubText(value, context);
  }
  if (typeof value !== 'object' || value === null) return value;
  if (visited.has(value)) return REDACTED;
  visited.add(value);
  if (!Array.isArray(value)) return scrubFields(value, context, depth, visited);
  return value.slice(0, MAX_ARRAY_ITEMS).map(item => scrubValue(item, context, depth + 1, visited));
}

function scrubFields(
  fields: object,
  context: ScrubContext,
  depth: number,
  visited: Set<object>,
): Fields {
  const scrubbed = Object.entries(fields)
    .filter(([name]) => name !== '__proto__')
    .map(([name, value]) => [
      // Paths and addresses also stand as names, in tables of files or people.
      scrubText(name, context),
      isSensitiveFieldName(name) ? REDACTED : scrubValue(value, context, depth + 1, visited, name),
    ]);
  return Object.fromEntries(scrubbed);
}
