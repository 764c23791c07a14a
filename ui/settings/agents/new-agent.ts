import type { AgentProfile } from '../../../src/domain/settings/settings-document.ts';

const BASE = 36;
const RANDOM_DIGITS = 4;

export function newAgent(): AgentProfile {
  const random = crypto.getRandomValues(new Uint8Array(RANDOM_DIGITS));
  const digits = Array.from(random, byte => (byte % BASE).toString(BASE)).join('');
  return {
    id: `a${Date.now().toString(BASE)}${digits}`,
    name: '',
    description: '',
    prompt: '',
    modelId: null,
    use: 'primary',
    canEdit: true,
  };
}
