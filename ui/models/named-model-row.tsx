import type { ServerModel } from '../../src/domain/models/model-choice.ts';
import './model-row.css';

interface NamedModelRowProps {
  readonly model: ServerModel;
  readonly chosen: boolean;
  readonly onChoose: (model: ServerModel) => void;
}

/** A model of a server of which nothing is known but its name. */
export function NamedModelRow({ model, chosen, onChoose }: NamedModelRowProps) {
  return (
    <div role="none" className="model-row">
      <button
        type="button"
        role="option"
        aria-selected={chosen}
        aria-disabled={false}
        tabIndex={chosen ? 0 : -1}
        className="task-popover-row"
        onClick={() => onChoose(model)}
      >
        <span className="model-row-title">
          <span className="model-row-name">{model.name || model.modelId}</span>
        </span>
        <span className="model-row-notes">
          <span>{model.providerId}</span>
        </span>
      </button>
    </div>
  );
}
