import type { ImportRow, ImportRows } from '../../../src/application/connectors/import-rows.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';

interface ImportRowListProps {
  readonly found: ImportRows;
  readonly picked: readonly string[];
  readonly canPickAll: boolean;
  readonly disabled: boolean;
  readonly onPickAll: () => void;
  readonly onPickNone: () => void;
  readonly onPick: (key: string, on: boolean) => void;
}

export function ImportRowList(props: ImportRowListProps) {
  const { found, picked, canPickAll, disabled, onPickAll, onPickNone, onPick } = props;
  const t = useT();
  return (
    <>
      <ul className="agent-import-sources">
        {found.sources.map(source => (
          <Source key={source.label} {...source} />
        ))}
      </ul>
      {found.rows.length === 0 && <p>{t('import.nothing')}</p>}
      {canPickAll && (
        <div className="agent-import-picks">
          <Button variant="text" size="sm" disabled={disabled} onClick={onPickAll}>
            {t('import.all')}
          </Button>
          <Button variant="text" size="sm" disabled={disabled} onClick={onPickNone}>
            {t('import.none')}
          </Button>
        </div>
      )}
      {found.rows.length > 0 && (
        <ul className="agent-import-rows">
          {found.rows.map(row => (
            <Row
              key={row.key}
              row={row}
              picked={picked.includes(row.key)}
              disabled={disabled}
              onPick={on => onPick(row.key, on)}
            />
          ))}
        </ul>
      )}
    </>
  );
}

function Source({ label, found, unreadable }: ImportRows['sources'][number]) {
  const t = useT();
  const status = () => {
    if (unreadable) return { icon: 'alertCircle', text: t('import.source.unreadable') } as const;
    if (found) return { icon: 'check', text: t('import.source.found') } as const;
    return { icon: 'circle', text: t('import.source.missing') } as const;
  };
  const { icon, text } = status();
  return (
    <li>
      <Icon name={icon} size={14} />
      {label}: {text}
    </li>
  );
}

interface RowProps {
  readonly row: ImportRow;
  readonly picked: boolean;
  readonly disabled: boolean;
  readonly onPick: (on: boolean) => void;
}

function Row({ row, picked, disabled, onPick }: RowProps) {
  const { title, subtitle, source, blocked, note } = row;
  const remark = blocked ?? note;
  return (
    <li>
      <label className="agent-import-row">
        <input
          type="checkbox"
          checked={picked}
          disabled={blocked !== undefined || disabled}
          onChange={event => onPick(event.currentTarget.checked)}
        />
        <span className="agent-import-text">
          <span className="agent-import-title">
            {title} <span className="agent-import-source">{source}</span>
          </span>
          {subtitle && <span className="agent-import-subtitle">{subtitle}</span>}
          {remark && (
            <span className="agent-import-note">
              <Icon name={blocked === undefined ? 'info' : 'alertCircle'} size={14} />
              {remark}
            </span>
          )}
        </span>
      </label>
    </li>
  );
}
