/** The tools that one task may use, as a part of what sets its agent. */
import { type ReactNode, useEffect, useRef } from 'react';
import { pluralForm } from '../../../src/application/texts/language-forms.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import type { TaskTools } from '../../../src/domain/tasks/task-settings.ts';
import { useT } from '../../app/use-t.ts';
import { useSettingsSectionOpener } from '../../settings/use-settings-section-opener.ts';
import { AgentSettingsNavButton } from '../agent-settings/agent-settings-nav-button.tsx';
import type { ToolItem } from './tool-list.ts';
import { TOOL_LIST_IDS, TOOL_LISTS, type ToolListId } from './tool-lists.ts';
import { ToolsListPanel } from './tools-list-panel.tsx';
import './task-tools-popover.css';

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
  const main = useRef<HTMLElement>(null);
  const left = useRef<ToolListId>(null);

  useEffect(() => {
    // The focus goes back to where the list was opened.
    if (view === null && left.current !== null) {
      main.current?.querySelectorAll('button')[TOOL_LIST_IDS.indexOf(left.current)]?.focus();
    }
    left.current = view;
  }, [view]);

  if (view !== null) {
    return (
      <OpenList
        key={view}
        id={view}
        tools={tools}
        onChange={onChange}
        onBack={() => onView(null)}
        onClose={onClose}
      />
    );
  }
  return (
    <section ref={main} className="agent-settings-group" aria-label={t('tools.title')}>
      <h3>{t('tools.title')}</h3>
      {TOOL_LIST_IDS.map(id => (
        <ListButton key={id} id={id} tools={tools} onClick={() => onView(id)} />
      ))}
    </section>
  );
}

interface ListButtonProps {
  readonly id: ToolListId;
  readonly tools: TaskTools;
  readonly onClick: () => void;
}

function ListButton({ id, tools, onClick }: ListButtonProps) {
  const t = useT();
  const { icon, title, empty, useItems } = TOOL_LISTS[id];
  const { items } = useItems(tools);
  return (
    <AgentSettingsNavButton icon={icon} label={t(title)} onClick={onClick}>
      {items.length === 0 ? t(empty) : countText(t, items)}
    </AgentSettingsNavButton>
  );
}

function countText(t: Translator, items: readonly ToolItem[]): ReactNode {
  const on = items.filter(({ checked }) => checked).length;
  const n = items.filter(({ attention }) => attention).length;
  const count = t('tools.countOf', { on, total: items.length });
  return n === 0 ? count : `${count} · ${t(`tools.attention.${pluralForm(t.language, n)}`, { n })}`;
}

interface OpenListProps extends Pick<TaskToolsPopoverProps, 'tools' | 'onChange' | 'onClose'> {
  readonly id: ToolListId;
  readonly onBack: () => void;
}

function OpenList({ id, tools, onChange, onBack, onClose }: OpenListProps) {
  const t = useT();
  const { icon, title, search, empty, manage, section, useItems } = TOOL_LISTS[id];
  const { items, change, notices } = useItems(tools);
  const openSection = useSettingsSectionOpener(section);
  return (
    <ToolsListPanel
      icon={icon}
      title={t(title)}
      search={t(search)}
      empty={t(empty)}
      manage={t(manage)}
      items={items}
      notices={notices}
      onManage={
        openSection &&
        (() => {
          onClose();
          openSection();
        })
      }
      onSwitch={(ids, on) => onChange({ ...tools, ...change(ids, on) })}
      onBack={onBack}
    />
  );
}
