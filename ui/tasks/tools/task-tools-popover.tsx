/** The tools that one task may use, as a part of what sets its agent. */
import { useEffect, useRef } from 'react';
import { lacksPermission } from '../../../src/application/sandbox/computer-permissions.ts';
import type { ServerTools } from '../../../src/application/servers/servers-controller.ts';
import type { TextKey } from '../../../src/application/texts/translator.ts';
import { MANAGED_VERSION } from '../../../src/domain/servers/server-features.ts';
import type { TaskSettings, TaskTools } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { usePeerChat } from '../../computers/peer-chat-context.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { Dot } from '../../kit/status-marks.tsx';
import { useSettingsSectionOpener } from '../../settings/use-settings-section-opener.ts';
import { AgentSettingsNavButton } from '../agent-settings/agent-settings-nav-button.tsx';
import type { ToolList } from './tool-list.ts';
import { ToolToggleItem } from './tool-toggle-item.tsx';
import { ToolsListPanel } from './tools-list-panel.tsx';
import { useServerTools } from './use-server-tools.ts';
import { type ToolListId, useToolLists } from './use-tool-lists.ts';
import './task-tools-popover.css';

/** Tools that a task has or hasn't. A new one is one more entry. Servers have a browser at most. */
const SWITCHES = [
  { id: 'browser', name: 'browser', icon: 'globe' },
  { id: 'documents', name: 'documents', icon: 'fileText' },
  { id: 'computerUse', name: 'computer', icon: 'monitor' },
] as const;

interface TaskToolsPopoverProps {
  readonly settings: TaskSettings;
  readonly onChange: (tools: TaskTools) => void;
  /** The list that is open in place of everything else. */
  readonly view: ToolListId | null;
  readonly onView: (view: ToolListId | null) => void;
  /** Of what the tools are shown in. */
  readonly onClose: () => void;
}

export function TaskToolsPopover(props: TaskToolsPopoverProps) {
  const { settings, onChange, view, onView, onClose } = props;
  const { tools, executionTarget } = settings;
  const t = useT();
  const app = useApp();
  const { localPlace } = useCapabilities();
  const isFollowed = usePeerChat() !== null;
  const server = useServerTools(isFollowed ? undefined : executionTarget);
  const lists = useToolLists({ tools, server, onChange });
  const ids = Object.keys(lists) as readonly ToolListId[];
  const main = useRef<HTMLElement>(null);
  const left = useRef<ToolListId>(null);

  useEffect(() => {
    // The focus goes back to where the list was opened.
    if (view === null && left.current !== null) {
      main.current?.querySelector<HTMLElement>(`[data-list=${left.current}] > button`)?.focus();
    }
    left.current = view;
  }, [view]);

  if (view !== null) {
    const list = lists[view];
    return (
      <ToolsListPanel
        key={view}
        list={list}
        onManage={
          isFollowed
            ? null
            : () => {
                onClose();
                app.openSettings(list.manage.section);
              }
        }
        onBack={() => onView(null)}
      />
    );
  }
  return (
    <section ref={main} className="agent-settings-group" aria-label={t('tools.title')}>
      <h3>{t('tools.title')}</h3>
      {server?.value && isOutdated(server.value) && (
        <Callout tone="warn">{t('remote.features.updateRequired')}</Callout>
      )}
      {SWITCHES.map(({ id, name, icon }) => {
        const isThere = server
          ? id === 'browser' && server.value?.capabilities.browser === true
          : localPlace;
        return (
          <ToolToggleItem
            key={id}
            icon={icon}
            label={t(`tools.${name}`)}
            title={t(server ? serverToolKey(id, localPlace) : localToolKey(name, localPlace))}
            checked={tools[id]}
            disabled={!isThere}
            onChange={on => onChange({ ...tools, [id]: on })}
          />
        );
      })}
      {localPlace && !server && tools.computerUse && <MissingPermissions onClose={onClose} />}
      {ids.map(id => (
        <div key={id} className="tools-list-button" data-list={id}>
          <ListButton list={lists[id]} onClick={() => onView(id)} />
          {/* A server tells of both lists in one answer. */}
          {(!server || id === ids[0]) && lists[id].failure}
        </div>
      ))}
    </section>
  );
}

/** Managed servers have no version of their own that the user could update. */
function isOutdated({ capabilities }: ServerTools): boolean {
  const { version, browser, connectors } = capabilities;
  return version !== MANAGED_VERSION && !browser && !connectors;
}

function serverToolKey(id: (typeof SWITCHES)[number]['id'], localPlace: boolean): TextKey {
  if (id === 'browser') return 'remote.features.browserHint';
  return localPlace ? 'remote.capabilities.desktopOnly' : 'remote.capabilities.notOnServer';
}

function localToolKey(name: (typeof SWITCHES)[number]['name'], localPlace: boolean): TextKey {
  return localPlace ? `tools.${name}.desc` : 'remote.capabilities.notOnServer';
}

/** The system keeps agents from the programs of this computer. */
function MissingPermissions({ onClose }: { readonly onClose: () => void }) {
  const t = useT();
  const { sandbox } = useApp();
  const openSection = useSettingsSectionOpener('permissions');
  const isMissing = useStore(({ hostPermissions }) => lacksPermission(hostPermissions));
  useEffect(() => void sandbox.refreshHostPermissions(), [sandbox]);
  if (!isMissing) return null;
  return (
    <p className="tools-permissions">
      <Dot tone="warn" />
      {t('tools.computer.noPermission')}
      {openSection && (
        <Button
          variant="text"
          size="sm"
          onClick={() => {
            onClose();
            openSection();
          }}
        >
          {t('tools.computer.grant')}
        </Button>
      )}
    </p>
  );
}

function ListButton({ list, onClick }: { readonly list: ToolList; readonly onClick: () => void }) {
  const t = useT();
  const { icon, title, items, empty, failure, isLoading, remark } = list;
  const on = items.filter(({ checked }) => checked).length;
  const none = failure ? undefined : empty;
  const count = items.length > 0 ? t('tools.countOf', { on, total: items.length }) : none;
  return (
    <AgentSettingsNavButton icon={icon} label={title} onClick={onClick}>
      {isLoading ? '…' : [count, remark].filter(Boolean).join(' · ')}
    </AgentSettingsNavButton>
  );
}
