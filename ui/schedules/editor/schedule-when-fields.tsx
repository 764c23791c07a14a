import {
  SCHEDULE_KIND_ORDER,
  type ScheduleFields,
  WEEKDAY_ORDER,
} from '../../../src/application/schedules/schedule-form.ts';
import {
  formatFirstRun,
  formatRunTime,
  weekdayName,
  weekdayShortName,
} from '../../../src/application/schedules/schedule-texts.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import { nextRunAfter } from '../../../src/domain/schedules/next-runs.ts';
import {
  isScheduleSpec,
  SCHEDULE_INTERVAL_MAX,
  SCHEDULE_INTERVAL_MIN,
  type ScheduleSpec,
} from '../../../src/domain/schedules/scheduled.ts';
import { useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { IconLabel } from '../../kit/icon-label.tsx';
import { SegmentedControl } from '../../kit/segmented-control.tsx';
import { TextField } from '../../kit/text-field.tsx';
import './schedule-when-fields.css';

interface ScheduleWhenFieldsProps {
  readonly fields: ScheduleFields;
  readonly onChange: (fields: ScheduleFields) => void;
  /** What the fields come to; maybe no valid schedule. */
  readonly schedule: ScheduleSpec;
  /** A single run at a time that has gone by. */
  readonly isPast: boolean;
  readonly now: number;
  /** By which a server reckons the runs; absent for a task of the computer. */
  readonly serverTimezone?: string | undefined;
}

export function ScheduleWhenFields(props: ScheduleWhenFieldsProps) {
  const { fields, onChange, schedule, isPast, now, serverTimezone } = props;
  const { kind, weekday } = fields;
  const t = useT();
  const isValid = isScheduleSpec(schedule);
  const isElsewhere = useCapabilities().controlled !== undefined;
  const nextRun =
    isValid && !isPast ? firstRunText(t, schedule, { now, isElsewhere, serverTimezone }) : null;
  return (
    <fieldset className="schedule-when">
      <legend className="field-label">{t('scheduled.when')}</legend>
      <SegmentedControl
        label={t('scheduled.schedule')}
        options={SCHEDULE_KIND_ORDER.map(value => ({
          value,
          label: t(`scheduled.schedule.${value}`),
        }))}
        value={kind}
        onChange={next => onChange({ ...fields, kind: next })}
      />
      {kind === 'weekly' && (
        <SegmentedControl
          label={t('scheduled.weekday')}
          options={WEEKDAY_ORDER.map(day => ({
            value: String(day),
            label: weekdayShortName(day, t.language),
            ariaLabel: weekdayName(t, day),
          }))}
          value={String(weekday)}
          onChange={day => onChange({ ...fields, weekday: Number(day) })}
        />
      )}
      <MomentField {...props} isValid={isValid} />
      {nextRun && (
        <p role="status">
          <IconLabel className="schedule-when-next" icon="clock" text={nextRun} />
        </p>
      )}
    </fieldset>
  );
}

interface MomentFieldProps extends ScheduleWhenFieldsProps {
  readonly isValid: boolean;
}

function MomentField({ fields, onChange, isPast, isValid }: MomentFieldProps) {
  const t = useT();
  const { kind, minutes, time, dateTime } = fields;
  const className = 'schedule-when-moment';
  if (kind === 'manual') return null;
  if (kind === 'once') {
    const error = isValid
      ? isPast && t('scheduled.once.future')
      : dateTime !== '' && t('scheduled.once.invalid');
    const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
    return (
      <TextField
        className={className}
        type="datetime-local"
        step="any"
        required
        label={t('scheduled.dateTime')}
        hint={t('scheduled.once.timezone', { timezone: timeZone })}
        error={error || undefined}
        value={dateTime}
        onChange={event => onChange({ ...fields, dateTime: event.target.value })}
      />
    );
  }
  if (kind === 'interval') {
    const limits = { min: SCHEDULE_INTERVAL_MIN, max: SCHEDULE_INTERVAL_MAX };
    return (
      <TextField
        className={className}
        type="number"
        required
        {...limits}
        label={t('scheduled.intervalMinutes')}
        unit={t('scheduled.minutesShort')}
        error={isValid ? undefined : t('scheduled.intervalInvalid', limits)}
        value={Number.isFinite(minutes) ? minutes : ''}
        onChange={event => onChange({ ...fields, minutes: event.target.valueAsNumber })}
      />
    );
  }
  return (
    <TextField
      className={className}
      type="time"
      required
      label={t('scheduled.time')}
      error={isValid ? undefined : t('scheduled.timeInvalid')}
      value={time}
      onChange={event => onChange({ ...fields, time: event.target.value })}
    />
  );
}

function firstRunText(
  t: Translator,
  schedule: ScheduleSpec,
  clock: {
    readonly now: number;
    readonly isElsewhere: boolean;
    readonly serverTimezone: string | undefined;
  },
): string {
  const { now, isElsewhere, serverTimezone } = clock;
  if (schedule.kind === 'manual') return t('scheduled.manualHint');
  if (schedule.kind === 'once') {
    return t('scheduled.once.runAt', { when: formatRunTime(schedule.at, t.language) });
  }
  if (serverTimezone !== undefined) {
    return t('scheduled.unified.serverTime', { timezone: serverTimezone });
  }
  // Another computer may have another clock.
  if (isElsewhere) return t('scheduled.ownerTime');
  const first = nextRunAfter(schedule, now);
  return t('scheduled.firstRun', {
    when: first === null ? '—' : formatFirstRun(first, t.language),
  });
}
