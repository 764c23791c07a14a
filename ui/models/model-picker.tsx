/** The model of a task, and how hard it thinks. */
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { modelSections } from '../../src/application/models/model-sections.ts';
import { modelChange, reasoningLevels } from '../../src/application/models/reasoning.ts';
import { runsLocally } from '../../src/application/tasks/task-places.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import { filterServerModels, serverModelId } from '../../src/domain/models/model-choice.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useAction } from '../app/use-action.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Callout } from '../kit/callout.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { useDelayedFlag } from '../kit/loading-box.tsx';
import { Spinner } from '../kit/spinner.tsx';
import { TextField } from '../kit/text-field.tsx';
import { moveAmongRows } from '../tasks/move-among-rows.ts';
import { type SettingPopoverProps, TaskPopover } from '../tasks/task-popover.tsx';
import { useTaskSettingsChange } from '../tasks/use-task-settings-change.ts';
import { ModelList } from './model-list.tsx';
import { ReasoningSlider } from './reasoning-slider.tsx';
import { useChoosableModels } from './use-choosable-models.ts';
import './model-picker.css';

const ROWS = 'input, .task-popover-row';
const CHOOSABLE = '[role="option"][aria-disabled="false"]';

interface ModelPickerProps extends SettingPopoverProps {
  /** Who runs the task decides how hard its model thinks. */
  readonly reasoningLocked?: boolean;
}

export function ModelPicker(props: ModelPickerProps) {
  const { settings, onChange, reasoningLocked = false, ...popover } = props;
  const t = useT();
  return (
    <TaskPopover
      {...popover}
      label={t('model.title')}
      width={400}
      align="end"
      className="model-picker"
    >
      <ModelChoice
        settings={settings}
        onChange={onChange}
        reasoningLocked={reasoningLocked}
        onClose={popover.onClose}
      />
    </TaskPopover>
  );
}

/** Drawn only while the picker is open: search and folds begin anew each time. */
function ModelChoice(props: Omit<ModelPickerProps, 'open' | 'anchor'>) {
  const { settings, onChange, reasoningLocked, onClose } = props;
  const t = useT();
  const change = useTaskSettingsChange(onChange);
  const refresh = useAction({ exclusive: true });
  const { models, named, quota, loading, failure, ...offered } = useChoosableModels(settings);
  const isLoadingLong = useDelayedFlag(loading);
  const favouriteIds = useStore(state => state.settings.favouriteModels);
  const [query, setQuery] = useState('');
  /** The list keeps its height during a search, so that the field stays under the user's eyes. */
  const [heldHeight, setHeldHeight] = useState<number>();
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const sections = useMemo(
    () => modelSections({ models, favouriteIds, quota, query }, t),
    [models, favouriteIds, quota, query, t],
  );
  const searching = query.trim() !== '';
  const problem = refresh.error ?? (failure ? errorMessageText(t, failure) : null);
  const { modelId, reasoningEffort } = settings;
  const chosen = models.find(({ id }) => id === modelId);
  const { efforts, reasoning } = reasoningLevels(chosen, reasoningEffort);

  useEffect(() => {
    // The popover learns its height only when it has been drawn once.
    const frame = requestAnimationFrame(() => {
      list.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
    });
    return () => cancelAnimationFrame(frame);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a star takes its row elsewhere, and the focus is lost with the old one
  useLayoutEffect(() => {
    if (document.activeElement === document.body) field.current?.focus();
  }, [favouriteIds]);

  const search = (text: string) => {
    if (query === '') setHeldHeight(list.current?.offsetHeight);
    list.current?.scrollTo({ top: 0 });
    setQuery(text);
  };
  const chooseFirstFound = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || !searching) return;
    // The focus is back at the chip before the key is through, and would press it.
    event.preventDefault();
    list.current?.querySelector<HTMLElement>(CHOOSABLE)?.click();
  };

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of its controls */}
      <div className="model-picker-choice" onKeyDown={event => moveAmongRows(event, ROWS)}>
        <div className="model-picker-search">
          <TextField
            ref={field}
            icon="search"
            value={query}
            placeholder={t('model.search')}
            aria-label={t('model.search')}
            spellCheck={false}
            onChange={event => search(event.target.value)}
            onKeyDown={chooseFirstFound}
          />
          <IconButton
            icon="refresh"
            size="sm"
            label={t('model.refresh')}
            aria-busy={refresh.busy}
            disabled={loading}
            onClick={() => void refresh.run(offered.refresh)}
          />
        </div>
        {problem && !runsLocally(settings.executionTarget) && (
          <ServerTrouble text={problem} onClose={onClose} />
        )}
        {isLoadingLong && (
          <p className="task-popover-hint" role="status">
            <Spinner size={12} /> {t('common.loading')}
          </p>
        )}
        <div
          ref={list}
          tabIndex={-1}
          className="model-picker-list"
          style={{ height: query ? heldHeight : undefined }}
        >
          <ModelList
            sections={sections}
            named={filterServerModels(named, query)}
            settled={!loading && !problem}
            chosenId={modelId}
            quota={quota}
            searching={searching}
            onChoose={model => {
              change(modelChange(model, reasoningEffort));
              onClose();
            }}
            onChooseNamed={model => {
              change({ modelId: serverModelId(model), reasoningEffort: null });
              onClose();
            }}
          />
        </div>
      </div>
      {efforts.length > 0 && !reasoningLocked && (
        <ReasoningSlider
          levels={efforts}
          value={reasoning ?? 'none'}
          onChange={level => change({ reasoningEffort: level })}
        />
      )}
    </>
  );
}

interface ServerTroubleProps {
  readonly text: string;
  readonly onClose: () => void;
}

/** What keeps a server from telling its models is mended in the settings. */
function ServerTrouble({ text, onClose }: ServerTroubleProps) {
  const t = useT();
  const app = useApp();
  return (
    <Callout
      tone="err"
      actions={
        <Button
          size="sm"
          variant="ghost"
          onClick={() => {
            onClose();
            app.openSettings('servers');
          }}
        >
          {t('remote.configure')}
        </Button>
      }
    >
      {text}
    </Callout>
  );
}
