/** How long agents have waited for the user: a line under the heading, and the last seven days. */
import { waitText } from '../../../src/application/decisions/wait-text.ts';
import { uiLocale } from '../../../src/application/texts/language-forms.ts';
import type { DecisionStats } from '../../../src/domain/decisions/decision-stats.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import './wait-statistics.css';

const BAR_PX = 48;
const LEAST_BAR_PX = 2;

interface StatisticsProps {
  readonly stats: DecisionStats;
}

export function DecisionWaitLine({ stats: { waitingNowMs, todayMs } }: StatisticsProps) {
  const t = useT();
  return (
    <p className="wait-line">
      <strong className={waitingNowMs > 0 ? 'is-waiting' : undefined}>
        {waitText(t, waitingNowMs)}
      </strong>{' '}
      {t('decisions.waitingNow')}
      <span aria-hidden="true"> · </span>
      {t('decisions.today', { time: waitText(t, todayMs) })}
    </p>
  );
}

export function DecisionWeekChart({ stats }: StatisticsProps) {
  const t = useT();
  const { week, averageAnswerMs, slowestKind, decidedToday, byAgentsToday } = stats;
  const largest = Math.max(1, ...week.map(({ ms }) => ms));
  const days = week.map(({ day, ms }, index) => {
    const isToday = index === week.length - 1;
    const name = isToday
      ? t('decisions.today', { time: '' }).trim()
      : new Date(day).toLocaleDateString(uiLocale(t.language), { weekday: 'short' });
    const height = Math.max(LEAST_BAR_PX, Math.round((ms / largest) * BAR_PX));
    return { day, name, time: waitText(t, ms), height, isToday };
  });
  const facts = [
    [t('decisions.avgAnswer'), averageAnswerMs === null ? null : waitText(t, averageAnswerMs)],
    [t('decisions.slowest'), slowestKind && t(`decisions.slowest.${slowestKind}`)],
    [
      t('decisions.byAgents'),
      t('decisions.byAgentsValue', { agents: byAgentsToday, total: decidedToday }),
    ],
  ] as const;
  return (
    <section className="week-chart" aria-label={t('decisions.stats')}>
      <p className="week-chart-caption">{t('decisions.week')}</p>
      <div
        className="week-chart-days"
        role="img"
        aria-label={t('decisions.weekChart', {
          days: days.map(({ name, time }) => `${name} ${time}`).join(', '),
        })}
      >
        {days.map(({ day, name, time, height, isToday }) => (
          <div
            key={day}
            className={classNames('week-chart-day', isToday && 'is-today')}
            title={time}
          >
            <span className="week-chart-bar" style={{ height }} />
            <span>{name}</span>
          </div>
        ))}
      </div>
      <dl className="week-chart-facts">
        {facts.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value ?? t('decisions.none')}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}
