import type { ToolList } from './tool-list.ts';
import { useConnectorItems } from './use-connector-items.tsx';

export const TOOL_LISTS = {
  connectors: {
    icon: 'plug',
    title: 'tools.connectors',
    search: 'tools.search.connectors',
    empty: 'tools.connectors.empty',
    manage: 'tools.connectors.manage',
    section: 'connectors',
    useItems: useConnectorItems,
  },
} as const satisfies Readonly<Record<string, ToolList>>;

export type ToolListId = keyof typeof TOOL_LISTS;

export const TOOL_LIST_IDS = Object.keys(TOOL_LISTS) as readonly ToolListId[];
