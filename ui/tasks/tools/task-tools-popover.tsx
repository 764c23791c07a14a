/** The tools that one task may use, as a part of what sets its agent. */
import { useEffect, useRef } from 'react';
import type { TaskTools } from '../../../src/domain/tasks/task-settings.ts';
import { useApp, useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { AgentSettingsNavButton } from '../agent-settings/agent-settings-nav-button.tsx';
import type { ToolList } from './tool-list.ts';
import { ToolToggleItem } from './tool-toggle-item.tsx';
import { ToolsListPanel } from './tools-list-panel.tsx';
import { type ToolListId, useToolLists } from './use-tool-lists.ts';
import './task-tools-popover.css';

/** Tools that a task has or hasn't. A new one is one more entry. */
const SWITCHES = [{ id: 'documents', icon: 'fileText' }] as const;

interface TaskToolsPopoverProps {
  readonly tools: TaskTools;
  readonly onChange: (tools: TaskTools) => void;
  /** The list that is open in place of everything else. */
  readonly view: ToolListId | null;
  readonly onView: (view: ToolListId | null) => void;
  /** Of what the tools are shown in. */
  readonly onClose: () => void;
}

export function TaskToolsPopover(props: TaskToolsPopoverProps) {
  const { tools, onChange, view, onView, onClose } = props;
  const t = useT();
  const app = useApp();
  const { localPlace } = useCapabilities();
  const lists = useToolLists(tools, onChange);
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
        onManage={() => {
          onClose();
          app.openSettings(list.manage.section);
        }}
        onBack={() => onView(null)}
      />
    );
  }
  return (
    <section ref={main} className="agent-settings-group" aria-label={t('tools.title')}>
      <h3>{t('tools.title')}</h3>
      {SWITCHES.map(({ id, icon }) => (
        <ToolToggleItem
          key={id}
          icon={icon}
          label={t(`tools.${id}`)}
          title={t(localPlace ? `tools.${id}.desc` : 'remote.capabilities.notOnServer')}
          checked={tools[id]}
          disabled={!localPlace}
          onChange={on => onChange({ ...tools, [id]: on })}
        />
      ))}
      {ids.map(id => (
        <div key={id} className="tools-list-button" data-list={id}>
          <ListButton list={lists[id]} onClick={() => onView(id)} />
          {lists[id].failure}
        </div>
      ))}
    </section>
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
