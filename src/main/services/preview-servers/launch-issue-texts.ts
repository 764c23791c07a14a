/** Tells an agent, or its user, what is wrong with a launch file. */
import {
  type LaunchIssue,
  type LaunchIssueCode,
  MAX_SERVER_PORT,
  MIN_SERVER_PORT,
} from '../../../domain/preview-servers/launch-config.ts';

export type Language = 'ru' | 'en';

const PORTS = { min: MIN_SERVER_PORT, max: MAX_SERVER_PORT };

type Wording = (value: string | number | undefined) => string;

const TEXTS: Readonly<Record<LaunchIssueCode, Readonly<Record<Language, Wording>>>> = {
  'config-object': {
    en: () => 'Expected an object with version 1 and a servers array',
    ru: () => 'Ожидается объект { "version": 1, "servers": [...] }',
  },
  version: { en: () => 'Only version 1 is supported', ru: () => 'поддерживается только 1' },
  'servers-array': { en: () => 'Expected an array', ru: () => 'ожидается массив' },
  'entries-limit': {
    en: limit => `At most ${limit} entries`,
    ru: limit => `не больше ${limit} записей`,
  },
  'entry-object': { en: () => 'Expected an object', ru: () => 'ожидается объект' },
  'unknown-field': {
    en: field => `Unknown field “${field}”`,
    ru: field => `неизвестное поле «${field}»`,
  },
  name: {
    en: () => 'Use up to 40 letters, digits, dots, underscores or hyphens',
    ru: () => 'латиница, цифры, «.», «_», «-», до 40 символов',
  },
  command: {
    en: () => 'Expected a non-empty string of up to 256 characters',
    ru: () => 'непустая строка до 256 символов',
  },
  args: { en: () => 'Expected up to 64 strings', ru: () => 'до 64 строк' },
  port: {
    en: () => `Expected an integer from ${PORTS.min} to ${PORTS.max}`,
    ru: () => `целое от ${PORTS.min} до ${PORTS.max}`,
  },
  'extra-ports': {
    en: () => `Expected up to 4 ports from ${PORTS.min} to ${PORTS.max}`,
    ru: () => `до 4 портов от ${PORTS.min} до ${PORTS.max}`,
  },
  'duplicate-ports': { en: () => 'The ports must be different', ru: () => 'порты повторяются' },
  'reserved-port': {
    en: port => `Port ${port} is reserved by Tarn. Pick another port`,
    ru: port => `порт ${port} занят песочницей Tarn, выберите другой`,
  },
  cwd: {
    en: () => 'Expected a path relative to the task folder, without “..”',
    ru: () => 'относительный путь внутри папки задачи, без «..»',
  },
  env: {
    en: () => 'Expected an object with up to 32 variables',
    ru: () => 'объект до 32 переменных',
  },
  'env-name': {
    en: name => `Invalid name “${name}”`,
    ru: name => `недопустимое имя «${name}»`,
  },
  'reserved-env': {
    en: name => `Tarn sets the variable “${name}”`,
    ru: name => `переменную «${name}» задаёт Tarn`,
  },
  'env-value': {
    en: () => 'Expected a string of up to 4096 characters',
    ru: () => 'строка до 4096 символов',
  },
  'ready-path': {
    en: () => 'Expected a path starting with one slash, up to 512 characters, without backslashes',
    ru: () => 'путь от «/», до 512 символов, без «//» и «\\»',
  },
  'duplicate-name': {
    en: name => `The name “${name}” is already used`,
    ru: name => `имя «${name}» уже есть`,
  },
  'port-in-use': {
    en: () => 'Another entry uses this port',
    ru: () => 'порт уже занят другой записью',
  },
};

export function formatLaunchIssue({ code, field, value }: LaunchIssue, language: Language): string {
  const text = TEXTS[code][language](value);
  return field === '' ? text : `${field}: ${text}`;
}
