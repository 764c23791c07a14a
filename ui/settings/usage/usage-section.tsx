/** What the agent's tasks cost: over a period, by model and by task. */
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { compactCount, formatRoubles } from '../../../src/application/texts/formats.ts';
import type { UsageRange, UsageSummary } from '../../../src/domain/account/usage-summary.ts';
import { useApp } from '../../app/app-context.tsx';
import { usePluralForm, useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { Button } from '../../kit/button.tsx';
import { classNames } from '../../kit/class-names.ts';
import { Select } from '../../kit/select.tsx';
import { useLoadedSettings } from '../dialog/loaded-settings.tsx';
import { DeviceSpending } from './device-spending.tsx';
import { ModelShares } from './model-shares.tsx';
import { TopTasks } from './top-tasks.tsx';
import { UsageChart } from './usage-chart.tsx';
import './usage-section.css';

const RANGES = ['7d', '30d', 'all'] as const satisfies readonly UsageRange[];

export function UsageSection() {
  const t = useT();
  const { auth } = useApp();
  const { resource } = useLoadedSettings().usage;
  const { error, loading } = resource;
  const summary = error ? null : resource.value;
  return (
    <div className={classNames('usage', loading && summary && 'is-older')} aria-busy={loading}>
      <UsageHead summary={summary} />
      {summary && <Facts summary={summary} />}
      {summary && <UsageChart summary={summary} />}
      {!summary && !error && <p className="usage-note">{t('usage.loading')}</p>}
      {error !== null && (
        <RetryCallout title={t('usage.failed')} icon="refresh" retry={resource.reload}>
          {errorMessageText(t, error)}
        </RetryCallout>
      )}
      <DeviceSpending />
      {summary?.tasks === 0 && <p className="usage-note">{t('usage.empty')}</p>}
      {summary && summary.models.length > 0 && <ModelShares models={summary.models} />}
      {summary && summary.top.length > 0 && <TopTasks tasks={summary.top} />}
      <div className="usage-foot">
        <p className="usage-note">{t('usage.note')}</p>
        <Button variant="ghost" size="sm" icon="externalLink" onClick={() => auth.openCabinet()}>
          {t('usage.cabinet')}
        </Button>
      </div>
    </div>
  );
}

function UsageHead({ summary }: { readonly summary: UsageSummary | null }) {
  const t = useT();
  const { range, setRange, resource } = useLoadedSettings().usage;
  const isOtherPeriod = resource.loading && summary !== null && summary.range !== range;
  return (
    <div className="usage-head">
      <div>
        <p className="usage-total">{summary ? formatRoubles(summary.cost, t.language) : '—'}</p>
        <p className="usage-note">
          {isOtherPeriod
            ? t('usage.previousRange', { range: t(`usage.range.${summary.range}`) })
            : t('usage.spent')}
        </p>
      </div>
      <Select
        label={t('usage.period')}
        value={range}
        options={RANGES.map(value => ({ value, label: t(`usage.range.${value}`) }))}
        onChange={setRange}
      />
    </div>
  );
}

function Facts({ summary }: { readonly summary: UsageSummary }) {
  const t = useT();
  const pluralForm = usePluralForm();
  const { cost, inputTokens, outputTokens, tasks } = summary;
  const facts = [
    [compactCount(inputTokens, t.language), t('usage.tokensIn')],
    [compactCount(outputTokens, t.language), t('usage.tokensOut')],
    [tasks, t(`usage.tasks.${pluralForm(tasks)}`)],
    ...(tasks > 0 ? [[formatRoubles(cost / tasks, t.language), t('usage.perTask')]] : []),
  ];
  return (
    <p className="usage-facts">
      {facts.map(([value, what]) => (
        <span key={what}>
          <strong>{value}</strong> {what}
        </span>
      ))}
    </p>
  );
}
