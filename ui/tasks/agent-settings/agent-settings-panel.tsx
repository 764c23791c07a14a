/** How the agent works on one task: by a plan, with how many helpers, and by which rules. */
import { useRef, useState } from 'react';
import { chatById } from '../../../src/application/chats/stored-chats.ts';
import { runsLocally } from '../../../src/application/tasks/task-places.ts';
import { pluralForm } from '../../../src/application/texts/language-forms.ts';
import type { TextKey, Translator } from '../../../src/application/texts/translator.ts';
import { subagentsOf } from '../../../src/domain/tasks/task-defaults.ts';
import type { SubagentPolicy, TaskSettings } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { usePeerChat } from '../../computers/peer-chat-context.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { Popover } from '../../kit/overlays/popover.tsx';
import { LanguageToolsEditor } from '../../language-tools/language-tools-editor.tsx';
import { PermissionRulesDialog } from '../../permissions/permission-rules-dialog.tsx';
import { useSettingsSectionOpener } from '../../settings/use-settings-section-opener.ts';
import { TaskToolsPopover } from '../tools/task-tools-popover.tsx';
import type { ToolListId } from '../tools/use-tool-lists.ts';
import type { ChangeTaskSettings } from '../use-task-settings-change.ts';
import { AgentSwitches } from './agent-switches.tsx';
import { CodeSettings } from './code-settings.tsx';
import { DefaultsFooter } from './defaults-footer.tsx';
import { LanguagesButton } from './languages-button.tsx';
import { RulesButton } from './rules-button.tsx';
import { useWaitingValue } from './use-waiting-value.ts';
import './agent-settings-panel.css';

/** Of the open chat, else of the draft. */
export function AgentSettingsPanel() {
  const chatId = useStore(state => state.activeChatId);
  // Each task has its own: what was picked for one must not reach another.
  return <ChatAgentSettings key={chatId} chatId={chatId} />;
}

function ChatAgentSettings({ chatId }: { readonly chatId: string | null }) {
  const { chats, chatSettings, taskSetup } = useApp();
  const settings = useStore(state => chatById(state, chatId)?.settings ?? state.draftSettings);
  const isFollowed = usePeerChat() !== null;
  const isPlanLocked = useStore(state => {
    const chat = chatById(state, chatId);
    return !isFollowed && chat !== undefined && chats.hasServerPolicy(chat);
  });
  return (
    <TaskAgentSettings
      // What programs another computer has found for a chat is seen there.
      chatId={isFollowed ? null : chatId}
      settings={settings}
      isPlanLocked={isPlanLocked}
      scope="agentSettings.scope"
      onChange={change => void chatSettings.updateTaskSettings(change, chatId)}
      onMaxParallel={value => void taskSetup.setMaxParallel(chatId, value)}
    />
  );
}

interface ScheduledAgentSettingsProps {
  readonly settings: TaskSettings;
  readonly onChange: ChangeTaskSettings;
}

/** Of a scheduled task while it is edited. */
export function ScheduledAgentSettings({ settings, onChange }: ScheduledAgentSettingsProps) {
  return (
    <TaskAgentSettings
      chatId={null}
      isJob={!runsLocally(settings.executionTarget)}
      settings={settings}
      scope="agentSettings.scopeScheduled"
      onChange={onChange}
      onMaxParallel={maxParallel =>
        onChange({ subagents: { ...subagentsOf(settings), maxParallel } })
      }
    />
  );
}

interface TaskAgentSettingsProps {
  /** Null for a task that has no chat yet. */
  readonly chatId: string | null;
  /** A server starts the task by itself: it keeps no more than the plan and the tools. */
  readonly isJob?: boolean;
  /** Planning is a matter of the rules, and those are the server's own. */
  readonly isPlanLocked?: boolean;
  readonly settings: TaskSettings;
  readonly scope: TextKey;
  readonly onChange: ChangeTaskSettings;
  /** Called once after quick steps, maybe when another task is shown. */
  readonly onMaxParallel: (value: number) => void;
}

function TaskAgentSettings(props: TaskAgentSettingsProps) {
  const { chatId, isJob = false, isPlanLocked = false, settings, scope } = props;
  const { onChange: change, onMaxParallel } = props;
  const t = useT();
  const peer = usePeerChat();
  const defaults = useStore(state => state.settings.defaultTask);
  const openDefaults = useSettingsSectionOpener('code');
  const [open, setOpen] = useState(false);
  const [tools, setTools] = useState<ToolListId | null>(null);
  const [edited, setEdited] = useState<'languages' | 'rules' | null>(null);
  const trigger = useRef<HTMLButtonElement>(null);
  const parallel = useWaitingValue(onMaxParallel);
  const subagents = subagentsOf(settings);
  const shown = { ...subagents, maxParallel: parallel.waiting ?? subagents.maxParallel };

  const close = () => {
    parallel.flush();
    setOpen(false);
    setTools(null);
  };
  const leaveFor = (next: () => void) => () => {
    close();
    next();
  };

  return (
    <>
      <IconButton
        ref={trigger}
        icon="settings"
        size="sm"
        active={open}
        disabled={peer?.canWrite === false}
        aria-haspopup="dialog"
        aria-expanded={open}
        label={`${t('agentSettings.title')}: ${stateText(t, shown)}`}
        onClick={() => (open ? close() : setOpen(true))}
      />
      <Popover
        open={open}
        onClose={close}
        anchor={trigger}
        label={t('agentSettings.title')}
        placement="bottom"
        align="end"
        width={360}
        className="agent-settings"
      >
        <div className="agent-settings-head">
          <h2>{t('agentSettings.title')}</h2>
          <span>{t(scope)}</span>
        </div>
        <AgentSwitches
          settings={settings}
          subagents={shown}
          planOnly={isJob}
          planLocked={isPlanLocked}
          onChange={changed => {
            if (changed.subagents) parallel.drop();
            change(changed);
          }}
          onPickParallel={parallel.pick}
        />
        <TaskToolsPopover
          settings={settings}
          onChange={changed => change({ tools: changed })}
          view={tools}
          onView={setTools}
          onClose={close}
        />
        {!isJob && (
          <>
            <CodeSettings settings={settings} onChange={change}>
              <LanguagesButton
                settings={settings}
                chatId={chatId}
                onClick={leaveFor(() => setEdited('languages'))}
              />
            </CodeSettings>
            <RulesButton
              rules={settings.permissionRules}
              defaults={defaults.permissionRules}
              onClick={leaveFor(() => setEdited('rules'))}
            />
          </>
        )}
        {!peer && !isJob && (
          <DefaultsFooter
            settings={settings}
            onReset={change}
            onOpenSettings={openDefaults && leaveFor(openDefaults)}
          />
        )}
      </Popover>
      {edited === 'languages' && (
        <LanguageToolsEditor
          value={settings.languageTools}
          settings={settings}
          chatId={chatId}
          remote={!runsLocally(settings.executionTarget)}
          onSave={languageTools => change({ languageTools })}
          onClose={() => setEdited(null)}
        />
      )}
      {edited === 'rules' && (
        <PermissionRulesDialog
          scope="chat"
          rules={settings.permissionRules ?? []}
          defaults={defaults.permissionRules}
          serverTask={!runsLocally(settings.executionTarget)}
          onEditDefaults={openDefaults ?? undefined}
          onSave={permissionRules => change({ permissionRules })}
          onClose={() => setEdited(null)}
        />
      )}
    </>
  );
}

function stateText(t: Translator, { enabled, maxParallel }: SubagentPolicy): string {
  if (!enabled) return t('agentSettings.stateOff');
  const form = pluralForm(t.language, maxParallel);
  return t(`agentSettings.stateOn.${form}`, { n: maxParallel });
}
