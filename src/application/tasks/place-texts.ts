/** How a place for tasks is shown in a list of them. */
import { serverDisplayName } from '../servers/server-names.ts';
import type { TextKey, Translator } from '../texts/translator.ts';
import type { PlaceReason, TaskPlace } from './places.ts';

const PLACE_ICONS = { local: 'monitor', server: 'server', cloud: 'cloud' } as const;

export function placeIcon(kind: TaskPlace['kind']): 'monitor' | 'server' | 'cloud' {
  return PLACE_ICONS[kind];
}

export function placeReasonKey(reason: PlaceReason): TextKey {
  switch (reason) {
    case 'fixed-home':
      return 'project.home.fixedHome';
    case 'models-unlinked':
      return 'remote.unified.modelsMissing';
    case 'budget-review':
      return 'remote.cloud.reviewRequired';
    default:
      return `remote.status.${reason}`;
  }
}

export function placeTitle(t: Translator, { connection }: TaskPlace): string {
  return connection ? serverDisplayName(t, connection) : t('remote.local');
}
