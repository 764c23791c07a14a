import type { TaskTools } from '../../../src/domain/tasks/task-settings.ts';
import type { ToolList } from './tool-list.ts';
import { useConnectorList } from './use-connector-list.tsx';
import { useSkillList } from './use-skill-list.tsx';

export type ToolListId = 'connectors' | 'skills';

/** In the order in which they are shown. A new kind of tools is one more entry. */
export function useToolLists(
  tools: TaskTools,
  onChange: (tools: TaskTools) => void,
): Readonly<Record<ToolListId, ToolList>> {
  return {
    connectors: useConnectorList(tools, onChange),
    skills: useSkillList(tools, onChange),
  };
}
