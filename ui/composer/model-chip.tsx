import { reasoningLabel } from '../../src/application/models/reasoning.ts';
import { modelChipLabel, settingLabel } from '../../src/application/tasks/setting-labels.ts';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { Chip } from '../kit/chip.tsx';
import { useTaskModel } from '../models/use-task-model.ts';
import type { ChipBinding } from './use-popover-anchors.ts';
import './model-chip.css';

/** Who made a model: the chip has room only for which one it is. */
const MAKER = /^(?:[^:]{1,24}:\s+)?(?:Claude )?/;

interface ModelChipProps {
  readonly binding: ChipBinding;
  readonly settings: TaskSettings;
}

/** The model of a task, and how hard it is asked to think. */
export function ModelChip({ binding, settings }: ModelChipProps) {
  const t = useT();
  const { model, name } = useTaskModel(settings);
  const effort = reasoningLabel(t, model, settings.reasoningEffort);
  // Holds the words that are shown: who speaks to the computer says those.
  const label = settingLabel(
    t('composer.model'),
    [name || '—', effort].filter(Boolean).join(' · '),
  );
  return (
    <Chip
      {...binding}
      icon="sparkles"
      className="model-chip"
      aria-label={label}
      title={modelChipLabel(t, name, effort)}
    >
      <span className="model-chip-name">{name?.replace(MAKER, '') || t('composer.model')}</span>
      {effort && <span className="model-chip-effort"> · {effort}</span>}
    </Chip>
  );
}
