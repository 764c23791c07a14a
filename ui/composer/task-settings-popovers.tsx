import type { ComposerPopover } from '../../src/application/app/ui-state.ts';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { ApprovalsPopover } from '../task/approvals-popover.tsx';
import { FoldersPopover } from '../task/folders-popover.tsx';
import { IsolationPopover } from '../task/isolation-popover.tsx';
import { ModelPicker } from '../task/model-picker.tsx';
import { NetworkPopover } from '../task/network-popover.tsx';
import type { PopoverAnchors } from './use-popover-anchors.ts';

interface TaskSettingsPopoversProps {
  readonly popovers: PopoverAnchors<ComposerPopover>;
  readonly settings: TaskSettings;
  readonly onPickFiles: () => void;
}

/** What the chips of the composer open, each at its own chip. */
export function TaskSettingsPopovers({
  popovers,
  settings,
  onPickFiles,
}: TaskSettingsPopoversProps) {
  const at = (id: ComposerPopover) => ({
    open: popovers.open === id,
    onClose: popovers.close,
    anchor: popovers.anchor(id),
    settings,
  });
  return (
    <>
      <FoldersPopover {...at('folders')} onPickFiles={onPickFiles} />
      <IsolationPopover {...at('isolation')} />
      <NetworkPopover {...at('network')} />
      <ApprovalsPopover {...at('approvals')} />
      <ModelPicker {...at('model')} />
    </>
  );
}
