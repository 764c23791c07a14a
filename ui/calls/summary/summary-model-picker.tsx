import { useId, useRef, useState } from 'react';
import { vendorOf } from '../../../src/application/models/model-sections.ts';
import { reasoningLabel } from '../../../src/application/models/reasoning.ts';
import { settingLabel } from '../../../src/application/tasks/setting-labels.ts';
import type { DigestChoice } from '../../../src/domain/calls/call-digest.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { ProviderIcon } from '../../kit/provider-icon.tsx';
import { ModelPicker } from '../../models/model-picker.tsx';

interface SummaryModelPickerProps {
  /** Empty: the default one, whichever that is. */
  readonly modelId: string;
  readonly choice: DigestChoice | null;
  readonly onPick: (choice: DigestChoice) => void;
}

/** Choosing writes nothing yet. */
export function SummaryModelPicker({ modelId, choice, onPick }: SummaryModelPickerProps) {
  const t = useT();
  const hintId = useId();
  const anchor = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const model = useStore(state => state.models.find(({ id }) => id === modelId));
  const defaults = useStore(({ settings }) => settings.defaultTask);
  const reasoningEffort = choice?.reasoningEffort ?? null;
  const isDefault = t('transcription.summary.defaultModel');
  const detail = choice ? reasoningLabel(t, model, reasoningEffort) : modelId && isDefault;
  const text = [model?.name || modelId || isDefault, detail].filter(Boolean).join(' · ');
  const label = settingLabel(t('composer.model'), text);
  const hint = t('transcription.summary.modelHint');
  return (
    <div className="summary-model">
      <button
        ref={anchor}
        type="button"
        className="summary-model-button"
        aria-label={label}
        aria-describedby={hintId}
        aria-haspopup="dialog"
        aria-expanded={open}
        title={label}
        onClick={() => setOpen(!open)}
      >
        {model ? (
          <ProviderIcon vendor={vendorOf(model)} size={14} />
        ) : (
          <Icon name="sparkles" size={14} />
        )}
        <span className="summary-model-name">{text}</span>
        <Icon name="chevronDown" size={14} />
      </button>
      <span id={hintId} className="summary-model-hint" title={hint}>
        <Icon name="info" size={14} />
        <span className="sr-only">{hint}</span>
      </span>
      <ModelPicker
        open={open}
        anchor={anchor}
        onClose={() => setOpen(false)}
        settings={{ ...defaults, modelId, reasoningEffort }}
        onChange={change =>
          onPick({
            modelId: change.modelId ?? modelId,
            reasoningEffort:
              change.reasoningEffort === undefined ? reasoningEffort : change.reasoningEffort,
          })
        }
      />
    </div>
  );
}
