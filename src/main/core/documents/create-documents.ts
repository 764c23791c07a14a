import type { DocumentToolkit } from '../../services/documents/toolkit.ts';
import { log } from '../../services/log/log.ts';
import { OnDemand } from '../on-demand.ts';
import type { ShellPlatform } from '../shell-platform.ts';

export interface DocumentPlaces {
  readonly platform: Pick<ShellPlatform, 'packaged' | 'resourcesPath'>;
  readonly machineData: string;
}

export function createDocuments({
  platform: { packaged, resourcesPath },
  machineData,
}: DocumentPlaces): OnDemand<DocumentToolkit> {
  return new OnDemand(async () => {
    const { DocumentToolkit: Toolkit } = await import('../../services/documents/toolkit.ts');
    const { resolveToolkitSource } = await import('../../services/documents/toolkit-source.ts');
    return new Toolkit({
      userData: machineData,
      source: () => resolveToolkitSource({ packaged, resourcesPath }),
      log,
    });
  });
}
