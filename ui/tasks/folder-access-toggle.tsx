/** Shows whether the agent may change a folder, and lets the user say otherwise. */
import { useRef, useState } from 'react';
import { settingLabel } from '../../src/application/tasks/setting-labels.ts';
import type { TaskFolder } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { Menu } from '../kit/overlays/menu.tsx';

type Mode = TaskFolder['mode'];

const MODES = ['ro', 'rw'] as const;
const MODE_ICONS = { ro: 'eye', rw: 'pencil' } as const;

interface FolderAccessToggleProps {
  readonly name: string;
  readonly mode: Mode;
  readonly onChange: (mode: Mode) => void;
}

export function FolderAccessToggle({ name, mode, onChange }: FolderAccessToggleProps) {
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const label = settingLabel(t('folders.access'), name);
  return (
    <>
      <IconButton
        ref={button}
        icon={MODE_ICONS[mode]}
        size="xs"
        label={`${label} — ${t(`folders.mode.${mode}`)}`}
        className={open ? 'is-active' : undefined}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      />
      <Menu
        open={open}
        onClose={() => setOpen(false)}
        anchor={button}
        align="end"
        label={label}
        items={MODES.map(id => ({
          id,
          icon: MODE_ICONS[id],
          label: t(`folders.mode.${id}`),
          description: t(`folders.mode.${id}.desc`),
          checked: id === mode,
        }))}
        onSelect={id => {
          const other = MODES.find(each => each === id && each !== mode);
          if (other) onChange(other);
        }}
      />
    </>
  );
}
