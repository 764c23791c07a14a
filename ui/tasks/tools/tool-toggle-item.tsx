import { Icon } from '../../kit/icon.tsx';
import type { IconName } from '../../kit/icon-paths.ts';
import { Badge } from '../../kit/status-marks.tsx';
import { Switch } from '../../kit/switch.tsx';

interface ToolToggleItemProps {
  readonly icon: IconName;
  readonly label: string;
  /** Why it can't be used. */
  readonly tag?: string | undefined;
  readonly title?: string | undefined;
  readonly checked: boolean;
  readonly disabled: boolean;
  readonly onChange: (on: boolean) => void;
}

export function ToolToggleItem(props: ToolToggleItemProps) {
  const { icon, label, tag, title, checked, disabled, onChange } = props;
  return (
    <Switch
      className="tool-item"
      label={label}
      title={title}
      checked={checked}
      disabled={disabled}
      onChange={onChange}
    >
      <Icon name={icon} />
      <span className="tool-item-label">{label}</span>
      {tag && <Badge tone="warn">{tag}</Badge>}
    </Switch>
  );
}
