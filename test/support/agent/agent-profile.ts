import type { AgentProfile } from '../../../src/domain/settings/settings-document.ts';

/** An agent of the user's own that may do everything. */
export function agentProfile(
  id: string,
  name: string,
  fields: Partial<AgentProfile> = {},
): AgentProfile {
  return {
    id,
    name,
    description: '',
    prompt: '',
    modelId: null,
    use: 'both',
    canEdit: true,
    ...fields,
  };
}
