/** The lists of which a task may use some: a new one is an entry of `tool-lists.ts`. */
import type { ReactNode } from 'react';
import type { SettingsSectionId } from '../../../src/application/settings/settings-sections.ts';
import type { TextKey } from '../../../src/application/texts/translator.ts';
import type { TaskTools } from '../../../src/domain/tasks/task-settings.ts';
import type { IconName } from '../../kit/icon-paths.ts';

export interface ToolItem {
  readonly id: string;
  readonly label: string;
  /** What the search looks at. */
  readonly text: string;
  readonly checked: boolean;
  readonly disabled: boolean;
  /** The user has to do something about it. */
  readonly attention: boolean;
  readonly tag?: string | undefined;
  readonly title?: string | undefined;
}

export interface ToolItems {
  readonly items: readonly ToolItem[];
  /** The change that switches these on or off. */
  change(ids: readonly string[], on: boolean): Partial<TaskTools>;
  readonly notices?: ReactNode;
}

export interface ToolList {
  readonly icon: IconName;
  readonly title: TextKey;
  readonly search: TextKey;
  readonly empty: TextKey;
  readonly manage: TextKey;
  /** Where they are added and removed. */
  readonly section: SettingsSectionId;
  readonly useItems: (tools: TaskTools) => ToolItems;
}
