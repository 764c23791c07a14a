import type { ComposerPopover } from '../../src/application/app/ui-state.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { isBusy } from '../../src/domain/chats/chat-rules.ts';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { ModelPicker } from '../models/model-picker.tsx';
import { ProjectPicker } from '../projects/project-picker.tsx';
import { AgentPicker } from '../tasks/agent-picker.tsx';
import { ApprovalsPopover } from '../tasks/approvals-popover.tsx';
import { FoldersPopover } from '../tasks/folders-popover.tsx';
import { IsolationPopover } from '../tasks/isolation-popover.tsx';
import { NetworkPopover } from '../tasks/network-popover.tsx';
import { ContextPopover } from './spending/context-popover.tsx';
import { CostPopover } from './spending/cost-popover.tsx';
import type { ContextFacts } from './spending/use-context-facts.ts';
import type { PopoverAnchors } from './use-popover-anchors.ts';

interface TaskSettingsPopoversProps {
  readonly popovers: PopoverAnchors<ComposerPopover>;
  readonly chat: ChatRecord | null;
  readonly settings: TaskSettings;
  readonly context: ContextFacts;
  readonly onPickFiles: () => void;
}

/** What the chips of the composer open, each at its own chip. */
export function TaskSettingsPopovers({
  popovers,
  chat,
  settings,
  context,
  onPickFiles,
}: TaskSettingsPopoversProps) {
  const at = (id: ComposerPopover) => ({
    open: popovers.open === id,
    onClose: popovers.close,
    anchor: popovers.anchor(id),
  });
  return (
    <>
      {!chat && <ProjectPicker {...at('project')} settings={settings} />}
      <FoldersPopover {...at('folders')} settings={settings} onPickFiles={onPickFiles} />
      <IsolationPopover {...at('isolation')} settings={settings} />
      <NetworkPopover {...at('network')} settings={settings} />
      <ApprovalsPopover {...at('approvals')} settings={settings} />
      <AgentPicker {...at('agent')} settings={settings} />
      {chat && (
        <ContextPopover
          {...at('context')}
          {...context}
          chatId={chat.id}
          busy={isBusy(chat.status)}
        />
      )}
      <CostPopover {...at('cost')} chat={chat} />
      <ModelPicker {...at('model')} settings={settings} />
    </>
  );
}
