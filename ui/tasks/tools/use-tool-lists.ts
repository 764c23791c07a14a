import type { ToolList, ToolListOptions } from './tool-list.ts';
import { useConnectorList } from './use-connector-list.tsx';
import { useSkillList } from './use-skill-list.tsx';

export type ToolListId = 'connectors' | 'skills';

/** In the order in which they are shown. A new kind of tools is one more entry. */
export function useToolLists(options: ToolListOptions): Readonly<Record<ToolListId, ToolList>> {
  return { connectors: useConnectorList(options), skills: useSkillList(options) };
}
