/** What a task uses up, and the model that does it. */
import type { ComposerPopover } from '../../src/application/app/ui-state.ts';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import { hasFreeQuota } from '../../src/domain/models/model-choice.ts';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import type { SendRules } from '../tasks/use-send-rules.ts';
import { ModelChip } from './model-chip.tsx';
import { ContextButton } from './spending/context-button.tsx';
import { CostButton, FreeTokensButton } from './spending/cost-button.tsx';
import type { ContextFacts } from './spending/use-context-facts.ts';
import type { ChipBinding } from './use-popover-anchors.ts';

interface ComposerSideProps {
  readonly chat: ChatRecord | null;
  readonly settings: TaskSettings;
  readonly rules: SendRules;
  readonly context: ContextFacts;
  readonly chip: (id: ComposerPopover) => ChipBinding;
}

export function ComposerSide({ chat, settings, rules, context, chip }: ComposerSideProps) {
  const { freeModel, quota, warning } = rules;
  const { executionTarget: target } = settings;
  // The owner of an environment pays for it: there is nothing to show.
  const isPaidElsewhere = target?.kind === 'remote' && target.environmentId !== undefined;
  const showsFree = freeModel && quota !== null && hasFreeQuota(quota);
  return (
    <>
      {chat && <ContextButton {...context} binding={chip('context')} />}
      {showsFree && <FreeTokensButton binding={chip('cost')} quota={quota} />}
      {!showsFree && !isPaidElsewhere && (chat || warning) && (
        <CostButton binding={chip('cost')} chat={chat} warning={warning !== null} />
      )}
      <ModelChip binding={chip('model')} settings={settings} />
    </>
  );
}
