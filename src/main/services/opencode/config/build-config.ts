import type { EngineConfig, EngineConfigInput } from './engine-config.ts';

export function buildConfig(_input: EngineConfigInput): EngineConfig {
  throw new Error('engine-config-not-built');
}
