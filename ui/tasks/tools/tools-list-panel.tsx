import { useRef, useState } from 'react';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { LoadingBox } from '../../kit/loading-box.tsx';
import { useOwnEscape } from '../../kit/overlays/use-own-escape.ts';
import { SegmentedControl } from '../../kit/segmented-control.tsx';
import { TextField } from '../../kit/text-field.tsx';
import type { ToolItem, ToolList } from './tool-list.ts';
import { ToolToggleItem } from './tool-toggle-item.tsx';

const FILTERS = ['all', 'on', 'off'] as const;
type Filter = (typeof FILTERS)[number];

interface ToolsListPanelProps {
  readonly list: ToolList;
  /** Null where they can't be managed from here. */
  readonly onManage: (() => void) | null;
  readonly onBack: () => void;
}

/** One list of tools, to search and to switch, one by one or all that are shown. */
export function ToolsListPanel({ list, onManage, onBack }: ToolsListPanelProps) {
  const { icon, title, search, empty, manage, items, notices, failure, isLoading, onSwitch } = list;
  const t = useT();
  const panel = useRef<HTMLDivElement>(null);
  const [query, setQuery] = useState('');
  const [filter, setFilter] = useState<Filter>('all');
  // What the focus begins at stays, whatever comes into the list later.
  const [beganFilled] = useState(items.length > 0);
  const shown = items.filter(item => isShown(item, query, filter));
  const on = items.filter(({ checked }) => checked).length;

  useOwnEscape(panel, onBack);

  return (
    <div ref={panel} className="tools-list">
      <div className="tools-list-head">
        <IconButton
          icon="arrowLeft"
          size="sm"
          label={t('common.back')}
          autoFocus={!beganFilled}
          onClick={onBack}
        />
        <h2>{title}</h2>
        {items.length > 0 && <span>{t('tools.countOf', { on, total: items.length })}</span>}
        {onManage && (
          <IconButton icon="settings" size="sm" label={manage.label} onClick={onManage} />
        )}
      </div>
      {items.length > 0 && (
        <>
          <TextField
            icon="search"
            placeholder={search}
            aria-label={search}
            spellCheck={false}
            autoFocus={beganFilled}
            value={query}
            onChange={event => setQuery(event.target.value)}
          />
          <div className="tools-list-bar">
            <SegmentedControl
              label={t('tools.filter')}
              value={filter}
              options={FILTERS.map(value => ({ value, label: t(`tools.filter.${value}`) }))}
              onChange={setFilter}
            />
            <BulkSwitch items={shown} onSwitch={onSwitch} />
          </div>
        </>
      )}
      {notices}
      {failure}
      {isLoading && <LoadingBox label={t('common.loading')} />}
      {items.length === 0 && !isLoading && !failure && <p>{empty}</p>}
      {items.length > 0 && shown.length === 0 && <p>{t('tools.nothingFound')}</p>}
      {shown.map(({ id, text: _, ...item }) => (
        <ToolToggleItem key={id} icon={icon} {...item} onChange={next => onSwitch([id], next)} />
      ))}
    </div>
  );
}

function BulkSwitch({ items, onSwitch }: Pick<ToolList, 'items' | 'onSwitch'>) {
  const t = useT();
  const switchable = items.filter(({ checked, disabled }) => checked || !disabled);
  const allOn = switchable.length > 0 && switchable.every(({ checked }) => checked);
  return (
    <Button
      variant="text"
      size="sm"
      disabled={switchable.length === 0}
      onClick={() =>
        onSwitch(
          switchable.map(({ id }) => id),
          !allOn,
        )
      }
    >
      {t(allOn ? 'tools.disableAll' : 'tools.enableAll')}
    </Button>
  );
}

function isShown({ text, checked }: ToolItem, query: string, filter: Filter): boolean {
  const isFound = text.toLocaleLowerCase().includes(query.trim().toLocaleLowerCase());
  return isFound && (filter === 'all' || checked === (filter === 'on'));
}
