import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { ArtCard } from './art-parts.tsx';

const CHANGE = [
  [' ', 'export function totals(receipts: Receipt[]) {'],
  ['-', '  return receipts.reduce((sum, r) => sum + r.amount, 0);'],
  ['+', '  const byMonth = new Map<string, number>();'],
  ['+', '  for (const { date, amount } of receipts) {'],
  ['+', '    const month = date.slice(0, 7);'],
  ['+', '    byMonth.set(month, (byMonth.get(month) ?? 0) + amount);'],
  ['+', '  }'],
  ['+', '  return byMonth;'],
  [' ', '}'],
] as const;
const FIRST_LINE = 12;
const KINDS = { ' ': 'is-kept', '-': 'is-removed', '+': 'is-added' } as const;

/** An edit, and the tests that it passed. */
export function OnboardingCodeArt() {
  const t = useT();
  return (
    <>
      <ArtCard className="art-code">
        <div className="art-head">
          <code>src/receipts/totals.ts</code>
          <small>{t('onboarding.art.code.changes')}</small>
        </div>
        <pre>
          {CHANGE.map(([sign, line], index) => (
            <span key={line} className={KINDS[sign]}>
              <i>{FIRST_LINE + index}</i>
              {`${sign} ${line}\n`}
            </span>
          ))}
        </pre>
      </ArtCard>
      <ArtCard className="art-terminal theme-dark">
        <code>$ npm test</code>
        <span className="art-passed">
          <Icon name="check" size={14} />
          {t('onboarding.art.code.passed')}
        </span>
      </ArtCard>
    </>
  );
}
