import { useT } from '../../app/use-t.ts';
import { Switch } from '../../kit/switch.tsx';
import './on-off-switch.css';

interface OnOffSwitchProps {
  /** Of what is switched. */
  readonly name: string;
  readonly on: boolean;
  readonly disabled: boolean;
  readonly onChange: (on: boolean) => void;
}

/** Stands in the row of something, and says how it is. */
export function OnOffSwitch({ name, on, disabled, onChange }: OnOffSwitchProps) {
  const t = useT();
  const state = t(on ? 'common.on' : 'common.off');
  return (
    <Switch
      className="on-off-switch"
      label={`${name}: ${state}`}
      checked={on}
      disabled={disabled}
      onChange={onChange}
    >
      <span>{state}</span>
    </Switch>
  );
}
