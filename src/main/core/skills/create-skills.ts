import { homedir } from 'node:os';
import type { SkillsService } from '../../services/skills/skills-service.ts';
import type { Store } from '../../services/store/store.ts';
import { OnDemand } from '../on-demand.ts';
import type { Profile } from '../open-profile.ts';

export function createSkills({
  userData,
  store,
}: Pick<Profile, 'userData' | 'store'>): OnDemand<SkillsService> {
  return new OnDemand(async () => {
    const { SkillsService: Skills } = await import('../../services/skills/skills-service.ts');
    return new Skills(userData, {
      homes: () => ({ home: homedir(), env: process.env }),
      inUse: () => skillVersionsInUse(store),
    });
  });
}

/** The digests of all versions that a chat or a scheduled task will ask for again. */
function skillVersionsInUse(
  store: Pick<Store, 'listChats' | 'listScheduled'>,
): ReadonlySet<string> {
  const owners = [...store.listChats(), ...store.listScheduled()];
  const versions = owners.map(({ settings }) => settings.tools.skillVersions ?? {});
  return new Set(versions.flatMap(Object.values));
}
