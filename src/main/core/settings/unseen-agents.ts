import {
  type AgentProfile,
  CUSTOM_AGENTS_MAX,
} from '../../../domain/settings/settings-document.ts';

/** Pages are shown the first agents of a long list only: the others must outlive what they save. */
export function withUnseenAgents(
  saved: readonly AgentProfile[],
  stored: readonly AgentProfile[] = [],
): readonly AgentProfile[] {
  const known = new Set(saved.map(({ id }) => id));
  const unseen = stored.slice(CUSTOM_AGENTS_MAX).filter(({ id }) => !known.has(id));
  return unseen.length > 0 ? [...saved, ...unseen] : saved;
}
