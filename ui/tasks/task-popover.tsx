/** The frame of what the chips of a task open. */
import type { ComponentProps, MouseEvent, ReactNode } from 'react';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { classNames } from '../kit/class-names.ts';
import { Popover } from '../kit/overlays/popover.tsx';
import type { ChangeTaskSettings } from './use-task-settings-change.ts';
import './task-popover.css';

type PopoverProps = ComponentProps<typeof Popover>;

/** What every popover of a task's settings is given. */
export interface SettingPopoverProps extends Pick<PopoverProps, 'open' | 'onClose' | 'anchor'> {
  readonly settings: TaskSettings;
  /** Absent: the settings are those of the task that is shown. */
  readonly onChange?: ChangeTaskSettings | undefined;
}

interface TaskPopoverProps extends PopoverProps {
  /** As wide as its content, up to a line that is easy to read. */
  readonly fit?: boolean;
  /** Holds a search with a list that may be long. */
  readonly searched?: boolean;
  /** Shows the label as a heading. */
  readonly titled?: boolean;
  /** Stands beside the heading. */
  readonly headAction?: ReactNode;
}

export function TaskPopover({
  width = 300,
  fit = false,
  searched = false,
  titled = false,
  headAction,
  className,
  children,
  ...popover
}: TaskPopoverProps) {
  return (
    <Popover
      {...popover}
      width={fit ? undefined : width}
      className={classNames(
        'task-popover',
        fit && 'is-fitted',
        searched && 'is-searched',
        className,
      )}
    >
      {titled && (
        <div className="task-popover-head">
          <h2 className="task-popover-title">{popover.label}</h2>
          {headAction}
        </div>
      )}
      <div className="task-popover-content" onClickCapture={ignoreSecondClick}>
        {children}
      </div>
    </Popover>
  );
}

/** A click takes its row away, and the second of a double click would hit the one that moves up. */
function ignoreSecondClick(event: MouseEvent): void {
  if (event.detail > 1) event.stopPropagation();
}
