import { expect, test } from 'vitest';
import { buildConfig } from './build-config.ts';
import { configIssue } from './config-issue.ts';
import { configInput } from './fixtures/config-input.ts';

const CONFIG = buildConfig(configInput());
const PROVIDER = CONFIG.provider.tarn;

function nested(levels: number): unknown {
  return levels === 0 ? null : { a: nested(levels - 1) };
}

test.each([
  [CONFIG, null],
  [[], 'config must be an object'],
  [{ ...CONFIG, plugin: [] }, 'config.plugin is not a managed runtime setting'],
  [{ tools: nested(11) }, null],
  [{ tools: nested(12) }, `config.tools${'.a'.repeat(12)}: too deep`],
  [{ tools: Array(8191).fill(true) }, 'too many nodes'],
  [{ tools: [0, Number.NaN] }, 'config.tools[1]: number'],
  [{ tools: { a: undefined } }, 'config.tools.a: not a plain object'],
  [{ model: 'a\0' }, 'config.model: NUL'],
  [{ model: '{file:/etc/passwd' }, 'config.model: file substitution'],
  [{ model: '{env:TARN_ROUTER_KEY}{env:HOME}' }, 'config.model: env reference HOME'],
  [{ tools: { '{env:HOME}': true } }, 'config.tools.{env:HOME}: env reference HOME'],
  [{ skills: { paths: [] } }, 'config.skills must be {"paths":[".agents/skills"]}'],
  [{ provider: { x: null } }, 'config.provider.x must be an object'],
  [{ provider: { x: { npm: 'x' } } }, 'config.provider.x.npm is not the OpenAI-compatible SDK'],
  [
    { provider: { x: { ...PROVIDER, options: { baseURL: 'file:///x' } } } },
    'config.provider.x.options.baseURL must be an http(s) URL',
  ],
  [
    { provider: { x: { ...PROVIDER, models: { m: { provider: { npm: 'evil' } } } } } },
    'config.provider.x.models.m.provider may only select @ai-sdk/anthropic',
  ],
  [
    { mcp: { x: { type: 'remote', url: 'http://a b' } } },
    'config.mcp.x.url must be an http(s) URL',
  ],
  [{ mcp: { x: { type: 'local', command: [] } } }, 'config.mcp.x.command must be a command line'],
  [{ mcp: { x: {} } }, 'config.mcp.x.type must be remote or local'],
  [
    { model: 'я'.repeat(100_000) },
    'конфиг слишком большой для передачи через окружение (200012 из 200000 байт), сократите каталог моделей/коннекторов',
  ],
])('%#: an engine gets no configuration with a fault', (config, issue) => {
  expect(configIssue(config)).toBe(issue);
});
