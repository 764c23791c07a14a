/** The texts in the definition of an imported server that are secrets, judged by their names. */
import { secretForms } from '../../../../domain/connectors/connector-api-key.ts';
import type { HostedServer } from '../../../../domain/connectors/connector-imports.ts';

const SECRET_NAME = /key|token|secret|password|passwd|auth|credential|cookie|session/i;
/** Shorter ones are words that occur anywhere. */
const SECRET_MIN_LENGTH = 8;
/** Masked, their values would be missing from every other text that names a type or a program. */
const PLAIN_HEADERS = new Set(['accept', 'accept-language', 'content-type', 'user-agent']);
const SCHEME = /^(?:bearer|basic|token)\s+/i;

export function hostedSecrets(server: HostedServer): readonly string[] {
  const found =
    server.transport === 'stdio'
      ? [...valuesOfSecretNames(Object.entries(server.env)), ...secretArguments(server.args)]
      : [
          ...Object.entries(server.headers)
            .filter(([name]) => !PLAIN_HEADERS.has(name.toLowerCase()))
            .flatMap(([, value]) => [value, value.replace(SCHEME, '')]),
          ...valuesOfSecretNames([...new URL(server.url).searchParams]),
        ];
  return found.filter(secret => secret.length >= SECRET_MIN_LENGTH).flatMap(secretForms);
}

function valuesOfSecretNames(entries: readonly (readonly [string, string])[]): readonly string[] {
  return entries.filter(([name]) => SECRET_NAME.test(name)).map(([, value]) => value);
}

/** `--token=VALUE` and `--token VALUE`. */
function secretArguments(args: readonly string[]): readonly string[] {
  return args.flatMap((argument, index) => {
    const [, name = '', value = ''] = /^--?([^=]+)=(.*)$/s.exec(argument) ?? [];
    if (SECRET_NAME.test(name)) return [value];
    const flag = args[index - 1] ?? '';
    return /^-[^=]+$/.test(flag) && SECRET_NAME.test(flag) ? [argument] : [];
  });
}
