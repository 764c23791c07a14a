import { compactCount, formatRoubles } from '../../../src/application/texts/formats.ts';
import { uiLocale } from '../../../src/application/texts/language-forms.ts';
import type { UsageSummary } from '../../../src/domain/account/usage-summary.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import './usage-chart.css';

type Bucket = UsageSummary['buckets'][number];

const DATES = {
  day: { day: 'numeric', month: 'short' },
  month: { month: 'long', year: 'numeric' },
} as const satisfies Record<UsageSummary['bucket'], Intl.DateTimeFormatOptions>;

/** A bar for each day or month. Where nothing has a price, its height tells the tokens. */
export function UsageChart({ summary }: { readonly summary: UsageSummary }) {
  const t = useT();
  const { bucket: unit, buckets, cost } = summary;
  const last = buckets.length - 1;
  const middle = Math.floor(buckets.length / 2);
  const measure = buckets.some(bucket => bucket.cost > 0) ? costOf : tokensOf;
  const largest = Math.max(0, ...buckets.map(measure));
  const money = (amount: number) => formatRoubles(amount, t.language);
  const dateOf = (bucket: Bucket | undefined) =>
    bucket ? new Date(bucket.start).toLocaleDateString(uiLocale(t.language), DATES[unit]) : '';
  const chart = t(unit === 'day' ? 'usage.chart.days' : 'usage.chart.months');
  return (
    <div className="usage-chart">
      <div className="usage-bars" role="img" aria-label={`${chart}: ${money(cost)}`}>
        {buckets.map((bucket, index) => {
          const tokens = `${compactCount(tokensOf(bucket), t.language)} ${t('usage.tokensShort')}`;
          const share = largest > 0 ? Math.round((measure(bucket) / largest) * 100) : 0;
          return (
            <span
              key={bucket.start}
              className={classNames('usage-bar', index === last && 'is-current')}
              title={`${dateOf(bucket)}: ${money(bucket.cost)} · ${tokens}`}
            >
              <span style={{ height: `${share}%` }} />
            </span>
          );
        })}
      </div>
      <div className="usage-axis">
        <span>{dateOf(buckets[0])}</span>
        <span>{middle > 0 && middle < last && dateOf(buckets[middle])}</span>
        <span>
          {unit === 'day' ? t('usage.today') : dateOf(buckets[last])}
          {` · ${money(buckets[last]?.cost ?? 0)}`}
        </span>
      </div>
    </div>
  );
}

function costOf({ cost }: Bucket): number {
  return cost;
}

function tokensOf({ inputTokens, outputTokens }: Bucket): number {
  return inputTokens + outputTokens;
}
