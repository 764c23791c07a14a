import type { ReactNode } from 'react';
import type { ServerTools } from '../../../src/application/servers/servers-controller.ts';
import type { SettingsSectionId } from '../../../src/application/settings/settings-sections.ts';
import type { TaskTools } from '../../../src/domain/tasks/task-settings.ts';
import type { Resource } from '../../app/use-resource.ts';
import type { IconName } from '../../kit/icon-paths.ts';

export interface ToolItem {
  readonly id: string;
  readonly label: string;
  /** What the search looks at. */
  readonly text: string;
  readonly checked: boolean;
  readonly disabled: boolean;
  /** Why it can't be used before the user has done something about it. */
  readonly tag?: string | undefined;
  readonly title?: string | undefined;
}

export interface ToolListOptions {
  readonly tools: TaskTools;
  /** Null for a task of this computer. */
  readonly server: Resource<ServerTools> | null;
  readonly onChange: (tools: TaskTools) => void;
}

/** Things of one kind, of which a task may use some. */
export interface ToolList {
  readonly icon: IconName;
  readonly title: string;
  readonly search: string;
  /** In place of an empty list. */
  readonly empty: string;
  readonly items: readonly ToolItem[];
  /** The page on which they are added and removed, and what its button is called. */
  readonly manage: { readonly label: string; readonly section: SettingsSectionId };
  readonly isLoading?: boolean | undefined;
  /** What is wrong with the choice, in a few words. */
  readonly remark?: string | undefined;
  readonly notices?: ReactNode;
  /** Why the items are not known. */
  readonly failure?: ReactNode;
  onSwitch(ids: readonly string[], on: boolean): void;
}
