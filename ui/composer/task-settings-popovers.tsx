import type { ComposerPopover } from '../../src/application/app/ui-state.ts';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { ModelPicker } from '../models/model-picker.tsx';
import { ApprovalsPopover } from '../tasks/approvals-popover.tsx';
import { FoldersPopover } from '../tasks/folders-popover.tsx';
import { IsolationPopover } from '../tasks/isolation-popover.tsx';
import { NetworkPopover } from '../tasks/network-popover.tsx';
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
