import type { ComposerPopover } from '../../src/application/app/ui-state.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { ModelPicker } from '../models/model-picker.tsx';
import { AgentPicker } from '../tasks/agent-picker.tsx';
import { ApprovalsPopover } from '../tasks/approvals-popover.tsx';
import { FoldersPopover } from '../tasks/folders-popover.tsx';
import { IsolationPopover } from '../tasks/isolation-popover.tsx';
import { NetworkPopover } from '../tasks/network-popover.tsx';
import { ServerPolicyPopover } from '../tasks/place/server-policy-popover.tsx';
import type { ChangeTaskSettings } from '../tasks/use-task-settings-change.ts';
import type { PopoverAnchors } from './use-popover-anchors.ts';

interface TaskSettingsPopoversProps {
  readonly popovers: PopoverAnchors<ComposerPopover>;
  readonly settings: TaskSettings;
  /** Absent: the settings are those of the task that is shown. */
  readonly onChange?: ChangeTaskSettings;
  readonly onPickFiles?: () => void;
  /** The task runs while its user is away. */
  readonly unattended?: boolean;
  /** Who runs the task decides how hard its model thinks. */
  readonly reasoningLocked?: boolean;
  /** A chat whose server goes by rules of its own, which can be replaced. */
  readonly serverPolicyOf?: ChatRecord | null;
}

/** What the chips of a task's settings open, each at its own chip. */
export function TaskSettingsPopovers({
  popovers,
  settings,
  onChange,
  onPickFiles,
  unattended = false,
  reasoningLocked = false,
  serverPolicyOf = null,
}: TaskSettingsPopoversProps) {
  const at = (id: ComposerPopover) => ({ ...popovers.popover(id), settings, onChange });
  return (
    <>
      <FoldersPopover {...at('folders')} onPickFiles={onPickFiles} />
      <IsolationPopover {...at('isolation')} unattended={unattended} />
      <NetworkPopover {...at('network')} />
      {serverPolicyOf ? (
        <ServerPolicyPopover {...popovers.popover('approvals')} chat={serverPolicyOf} />
      ) : (
        <ApprovalsPopover {...at('approvals')} />
      )}
      <AgentPicker {...at('agent')} />
      <ModelPicker {...at('model')} reasoningLocked={reasoningLocked} />
    </>
  );
}
