/** For a chat whose server hasn't confirmed that its rules are those of an approval mode. */
import { useState } from 'react';
import { APPROVAL_TEXTS } from '../../../src/application/tasks/setting-labels.ts';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { APPROVAL_MODES } from '../../../src/domain/tasks/task-settings.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { Select } from '../../kit/select.tsx';
import { type SettingPopoverProps, TaskPopover } from '../task-popover.tsx';
import './server-policy-popover.css';

interface ServerPolicyPopoverProps
  extends Pick<SettingPopoverProps, 'open' | 'onClose' | 'anchor'> {
  readonly chat: ChatRecord;
}

export function ServerPolicyPopover({ chat, ...popover }: ServerPolicyPopoverProps) {
  const t = useT();
  return (
    <TaskPopover {...popover} label={t('remote.serverPolicy')} titled>
      <PolicyChoice
        key={`${chat.id} ${chat.settings.approvals}`}
        chat={chat}
        onClose={popover.onClose}
      />
    </TaskPopover>
  );
}

interface PolicyChoiceProps {
  readonly chat: ChatRecord;
  readonly onClose: () => void;
}

function PolicyChoice({ chat, onClose }: PolicyChoiceProps) {
  const t = useT();
  const { servers } = useApp();
  const { busy, error, run } = useAction({ exclusive: true });
  const [mode, setMode] = useState(chat.settings.approvals);
  return (
    <div className="server-policy">
      <Callout>{t('remote.serverPolicyHint')}</Callout>
      <Select
        label={t('remote.replacePolicy')}
        visibleLabel
        value={mode}
        disabled={busy}
        options={APPROVAL_MODES.map(value => ({ value, label: t(APPROVAL_TEXTS[value]) }))}
        onChange={setMode}
      />
      {error && <Callout tone="warn">{error}</Callout>}
      <Button
        busy={busy}
        onClick={() => void run(() => servers.applyPolicy(chat.id, mode), onClose)}
      >
        {t('remote.applyPolicy')}
      </Button>
    </div>
  );
}
